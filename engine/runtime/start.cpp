// (replaced by the first engine source)

// The page behind a document that has a window of its own asks nothing.
export {}

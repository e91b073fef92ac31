/** Stand for the page number and the number of pages in the texts of headers and footers; no document text holds them. */
export const PAGE_MARK = '\uE001'
export const TOTAL_PAGES_MARK = '\uE002'

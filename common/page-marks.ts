/**
 * Stand for the page number and the number of pages in the texts of headers and footers. Of the letters for private use these are hardly
 * ever in documents: fonts with small pictures, such as a telephone in a letterhead, begin with the first ones.
 */
export const PAGE_MARK = '\uEEEE'
export const TOTAL_PAGES_MARK = '\uEEEF'

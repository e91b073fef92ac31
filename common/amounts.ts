// What the columns of bills and statements are told by.

/** With two digits of cents, or three parts of a day. */
const AMOUNT_OR_DATE = /^[^\p{L}\d]*(?:\d{1,3}(?:[.,' ]?\d{3})*[.,]\d{2}|\d{1,4}([-./])\d{1,2}\1\d{2,4})[^\p{L}\d]*$/u

export function isAmountOrDate(text: string): boolean {
  return AMOUNT_OR_DATE.test(text)
}

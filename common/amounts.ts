// What the columns of bills and statements are told by.

/** Some currencies have letters: "R$ 120,00". */
const MONEY = String.raw`(?:[A-Z]{1,3}\$|EUR|USD|GBP|BRL|CHF)`
/** With two digits of cents, or three parts of a day. */
const AMOUNT = String.raw`\d{1,3}(?:[.,' ]?\d{3})*[.,]\d{2}`
const DATE = String.raw`\d{1,4}([-./])\d{1,2}\1\d{2,4}`
const AMOUNT_OR_DATE = new RegExp(
  String.raw`^[^\p{L}\d]*(?:${DATE}|(?:${MONEY}[^\p{L}\d]*)?${AMOUNT}(?:[^\p{L}\d]*${MONEY})?)[^\p{L}\d]*$`,
  'u',
)

export function isAmountOrDate(text: string): boolean {
  return AMOUNT_OR_DATE.test(text)
}

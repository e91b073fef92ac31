// Functions that take a single value where a formula may give them many: "LEN(A1:A9)" is one result for each cell.

const words = (text: string): string[] => text.trim().split(/\s+/)

type Places = (at: number) => boolean

const all: Places = () => true
const first = (at: number): boolean => at === 0
const firstTwo = (at: number): boolean => at < 2
const second = (at: number): boolean => at === 1
const secondOfEach = (at: number): boolean => at % 2 === 1
const thirdAndOn = (at: number): boolean => at > 0 && at % 2 === 0

const SINGLE = new Map<string, Places>([
  ...words(`
    LEN ROUND ROUNDUP ROUNDDOWN TRUNC MOD QUOTIENT FIND SEARCH EXACT N VALUE CODE TRIM SUBSTITUTE REPLACE PROPER TEXT FIXED CHAR
    REPT ISNUMBER ISTEXT ISNONTEXT ISBLANK ISERROR ISERR ISNA ISLOGICAL ISEVEN ISODD NOT WEEKNUM HOUR MINUTE SECOND EOMONTH EDATE
    DATE DATEVALUE TIMEVALUE LOG POWER CEILING FLOOR MROUND DAYS YEARFRAC TIME DATEDIF DAYS360 NUMBERVALUE
  `).map((name): [string, Places] => [name, all]),
  ...words('LOOKUP MATCH XMATCH VLOOKUP HLOOKUP XLOOKUP RANK.EQ RANK').map((name): [string, Places] => [name, first]),
  ...words('WORKDAY WORKDAY.INTL NETWORKDAYS NETWORKDAYS.INTL').map((name): [string, Places] => [name, firstTwo]),
  ...words('COUNTIF SUMIF AVERAGEIF LARGE SMALL').map((name): [string, Places] => [name, second]),
  ['COUNTIFS', secondOfEach],
  ...words('SUMIFS AVERAGEIFS MAXIFS MINIFS').map((name): [string, Places] => [name, thirdAndOn]),
])

/** Names are in capital letters. */
export function takesSingleValue(name: string, at: number): boolean {
  return SINGLE.get(name)?.(at) ?? false
}

/** Whatever it is given many of, it answers one for each. */
export function answersEachValue(name: string): boolean {
  return SINGLE.get(name) === all
}

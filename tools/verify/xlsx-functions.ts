// The helper calculates functions of every kind as an office program of others does: a list of formulas, and others with random numbers.

import type { Office } from '../readers/office'
import { Random } from '../readers/random'
import { differentResults, formulaCell } from '../readers/calculated'

/** Numbers, their multiples, regions, payments and their days: columns A, B, C, E and F. */
const REGIONS = ['north', 'south', 'north', 'east', 'south', 'north', 'west', 'north', 'south', 'east']
const PAYMENTS = [-1000, 300, 400, 500, 200]
const DAYS = [44_000, 44_100, 44_300, 44_500, 44_700]

const FORMULAS = String.raw`
  SUM(A1:A10) | AVERAGE(A1:A10) | COUNT(A1:C10) | COUNTA(A1:C10) | COUNTBLANK(A1:D12) | MIN(A1:A10) | MAX(B1:B10) | MEDIAN(A1:A10) |
  ROUND(B3/7,2) | ROUNDUP(B3/7,1) | ROUNDDOWN(-B3/7,1) | INT(-2.5) | MOD(-7,3) | TRUNC(-2.7) | ABS(-3) | SQRT(16) | POWER(2,10) |
  PRODUCT(A1:A4) | SUMPRODUCT(A1:A10,B1:B10) | SUMIF(C1:C10,"north",B1:B10) | SUMIF(A1:A10,">5") |
  SUMIFS(B1:B10,C1:C10,"north",A1:A10,">2") | COUNTIF(C1:C10,"n*") | COUNTIFS(C1:C10,"north",A1:A10,"<8") |
  AVERAGEIF(C1:C10,"south",B1:B10) | VLOOKUP(3,A1:C10,2,FALSE) | VLOOKUP(3.5,A1:C10,3) | HLOOKUP(1,A1:C10,4,FALSE) | INDEX(B1:B10,4) |
  MATCH(7,A1:A10,0) | MATCH(7.5,A1:A10,1) | INDEX(C1:C10,MATCH(5,A1:A10,0)) | IF(A1>0,"yes","no") | IFERROR(1/0,"err") |
  IFERROR(VLOOKUP(99,A1:C10,2,0),0) | AND(A1=1,B1=10) | OR(A1=2,B1=3) | NOT(A1=1) | XOR(TRUE,FALSE) | IFS(A1=2,"a",A1=1,"b") |
  SWITCH(A2,1,"x",2,"y") | CHOOSE(2,"a","b") | LEFT("contract",3) | RIGHT("contract",3) | MID("contract",2,3) | LEN("contract") |
  UPPER("abc") | LOWER("ABC") | PROPER("joão da silva") | TRIM("  a  b ") | SUBSTITUTE("a-b-c","-","+") |
  SUBSTITUTE("a-b-c","-","+",2) | REPLACE("abcdef",2,3,"X") | FIND("b","abc") | SEARCH("B","abc") | CONCAT(C1:C3) |
  TEXTJOIN(", ",TRUE,C1:C4) | REPT("ab",3) | EXACT("a","A") | VALUE("12.5") | TEXT(1234.5,"#,##0.00") | TEXT(0.256,"0.0%") |
  TEXT(45000,"dd/mm/yyyy") | TEXT(45000,"mmmm d, yyyy") | DATE(2024,2,30) | YEAR(45000) | MONTH(45000) | DAY(45000) | WEEKDAY(45000) |
  WEEKDAY(45000,2) | EDATE(45322,1) | EOMONTH(45000,0) | DATEDIF(44000,45000,"m") | DATEDIF(44000,45000,"y") |
  DATEDIF(44000,45000,"md") | NETWORKDAYS(45000,45030) | WORKDAY(45000,10) | DAYS(45030,45000) | DAYS360(44000,45000) |
  YEARFRAC(44000,45000) | YEARFRAC(44000,45000,1) | YEARFRAC(44000,45000,3) | HOUR(0.75) | MINUTE(0.51) | TIME(13,30,0) |
  WEEKNUM(45000) | ISOWEEKNUM(45000) | DATEVALUE("2024-03-01") | PMT(0.05/12,360,-200000) | IPMT(0.05/12,1,360,-200000) |
  PPMT(0.05/12,1,360,-200000) | FV(0.03,10,-100,-1000) | PV(0.03,10,-100) | NPER(0.01,-100,1000) | RATE(12,-100,1000) |
  NPV(0.1,B1:B5) | IRR(E1:E5) | XNPV(0.1,E1:E5,F1:F5) | XIRR(E1:E5,F1:F5) | SLN(10000,1000,5) | SYD(10000,1000,5,1) |
  DB(10000,1000,5,1) | DDB(10000,1000,5,1) | EFFECT(0.1,12) | NOMINAL(0.1,12) | STDEV(A1:A10) | STDEVP(A1:A10) | VAR(A1:A10) |
  STDEV.S(A1:A10) | VAR.P(A1:A10) | LARGE(A1:A10,2) | SMALL(A1:A10,2) | RANK(3,A1:A10) | RANK.EQ(3,A1:A10,1) | PERCENTILE(A1:A10,0.3) |
  QUARTILE(A1:A10,1) | MODE(A1:A10) | CORREL(A1:A10,B1:B10) | SLOPE(B1:B10,A1:A10) | INTERCEPT(B1:B10,A1:A10) |
  FORECAST(12,B1:B10,A1:A10) | ROW(A5) | COLUMN(C1) | ROWS(A1:A10) | COLUMNS(A1:C1) | OFFSET(A1,2,1) | SUM(OFFSET(A1,0,0,3,1)) |
  INDIRECT("B"&3) | ADDRESS(2,3) | ISNUMBER(A1) | ISTEXT(C1) | ISBLANK(D1) | ISERROR(1/0) | ISNA(NA()) | ISEVEN(4) | ISODD(4) |
  N(TRUE) | TYPE("a") | CEILING(2.3,1) | FLOOR(2.7,1) | CEILING(-2.5,2) | MROUND(10,3) | EVEN(3) | ODD(4) | GCD(12,18) | LCM(4,6) |
  FACT(5) | COMBIN(5,2) | PERMUT(5,2) | LN(10) | LOG(100) | LOG(8,2) | LOG10(1000) | EXP(1) | PI() | SIN(1) | COS(1) | TAN(1) |
  ATAN2(1,2) | DEGREES(PI()) | RADIANS(180) | SIGN(-4) | SUMSQ(1,2,3) | QUOTIENT(7,2) | ROMAN(14) | ARABIC("XIV") | BASE(10,2) |
  DECIMAL("1010",2) | BIN2DEC("1010") | DEC2HEX(255) | HEX2DEC("FF") | CHAR(65) | CODE("A") | UNICHAR(233) | CLEAN("a") | T("x") |
  FIXED(1234.567,1) | DOLLAR(1234.5) | NUMBERVALUE("1.234,5",",",".") | SUBTOTAL(9,A1:A10) | SUBTOTAL(1,A1:A10) |
  MAXIFS(B1:B10,C1:C10,"north") | MINIFS(B1:B10,C1:C10,"north") | LOOKUP(4,A1:A10,C1:C10) | TRANSPOSE(A1) | "5"+3 | "a"&A1 | A1&B1 |
  -A2^2 | 2^-1 | 10%*50 | A1<>B1 | "abc"<"abd" | TRUE+1 | 1=1 | ""=D1 | D1+1 | D1=0 | SUM(A1:A3,C1) | A1+C1 | 1/3 | 0.1+0.2=0.3 |
  ROUND(1.005,2) | ROUND(2.5,0) | ROUND(-2.5,0) | 5/2*2 | 100*1.1 | SUM(A:A) | COUNTIF(A:A,">3") | A1:A1 | IF(D1="","empty",D1) |
  IF(TRUE,,2) | SUM(B1:B10)/COUNT(B1:B10) | SUMPRODUCT((C1:C10="north")*(A1:A10>2)*B1:B10) | SUMPRODUCT(--(C1:C10="north")) |
  MAX(IF(A1>0,1,2),3) | TEXT(45000.75,"dd/mm/yyyy hh:mm") | TEXT(-5,"0;(0)") | TEXT(5,"00000") | NORMDIST(1,0,1,TRUE) |
  NORM.INV(0.9,0,1) | TDIST(1,5,2) | CHISQ.DIST(1,2,TRUE) | BINOMDIST(2,5,0.5,FALSE) | POISSON(2,3,FALSE) | CONFIDENCE(0.05,1,10) |
  STANDARDIZE(1,0,2) | GEOMEAN(A1:A10) | HARMEAN(A1:A10) | TRIMMEAN(A1:A10,0.2) | AVEDEV(A1:A10) | DEVSQ(A1:A10) | SKEW(A1:A10) |
  KURT(A1:A10) | CUMIPMT(0.01,12,1000,1,12,0) | CUMPRINC(0.01,12,1000,1,12,0) | ACCRINT(44000,44100,44200,0.1,1000,2,0) |
  PRICE(44000,45000,0.05,0.06,100,2,0) | YIELD(44000,45000,0.05,95,100,2,0) | DISC(44000,45000,97,100) | CONVERT(1,"m","ft") | ERF(1) |
  ISFORMULA(A1) | SHEET() | SHEETS() | FORMULATEXT(H1) | VLOOKUP(3.5,A:C,2) | VLOOKUP(4,A:C,3,FALSE) | VLOOKUP("s*",C:C,1,0) |
  MATCH(7.5,A:A) | MATCH("east",C:C,0) | INDEX(B:B,MATCH(5,A:A,0)) | VLOOKUP(99,A:C,2,FALSE)
`
  .trim()
  .split(/\s*\|\s*/)

/** A word in small letters stands for a number of its kind. */
const PATTERNS = String.raw`
  NORM.INV(part,any,size) | NORM.S.DIST(any,TRUE) | T.DIST(any,freedom,TRUE) | T.INV(part,freedom) | T.INV.2T(part,freedom) |
  CHISQ.DIST(size,freedom,TRUE) | CHISQ.INV(part,freedom) | CHISQ.INV.RT(part,freedom) | F.DIST(size,freedom,freedom,TRUE) |
  F.INV(part,freedom,freedom) | GAMMA.DIST(size,size,size,TRUE) | GAMMA.DIST(size,size,size,FALSE) | GAMMA.INV(part,size,size) |
  BETA.DIST(part,size,size,TRUE) | BETA.INV(part,size,size) | BINOM.DIST(few,many,part,TRUE) | BINOM.DIST(few,many,part,FALSE) |
  BINOM.INV(many,part,part) | POISSON.DIST(few,size,TRUE) | HYPGEOM.DIST(few,many,many,1000,TRUE) | NEGBINOM.DIST(few,many,part,FALSE) |
  LOGNORM.DIST(size,any,size,TRUE) | GAMMA(any) | GAMMALN(size) | ERF(any) | ERFC(any) | BESSELJ(size,few) | BESSELI(size,few) |
  RATE(many,-200-size,size*900) | PMT(part/12,many,amount,amount,0) | PMT(part/12,many,amount,amount,1) | IPMT(part/12,few,many,amount,amount,1) |
  PPMT(part/12,few,many,amount) | CUMIPMT(part/12,many,size*1000,few,few+9,0) | CUMPRINC(part/12,many,size*1000,few,few+9,1) |
  NPER(part/100,-size*200,size*99) | DB(size*1000,size,10,few,few) | VDB(size*1000,size,10,part*4,5+part*5,1+part) |
  MIRR({-1000,300,400,600},part,part) | XNPV(part,E1:E5,F1:F5) | EFFECT(part,few) | NOMINAL(part,few) |
  PRICE(day,50000+many,part/9,part/9,100,coupons,basis) | YIELD(day,50000+many,part/9,80+size,100,coupons,basis) |
  COUPDAYBS(day,day+2000,coupons,basis) | COUPDAYSNC(day,day+2000,coupons,basis) | COUPNUM(day,day+2000,coupons,basis) |
  COUPPCD(day,day+2000,coupons,basis) | DISC(day,day+900,90+part,100,basis) | YEARFRAC(day,day,basis) | DAYS360(day,day+999) |
  NETWORKDAYS(day,day) | WORKDAY(day,few*9) | WORKDAY(day,-few*9) | EDATE(day,few) | EOMONTH(day,-few) | ISOWEEKNUM(day) | WEEKNUM(day,2) |
  DATEDIF(day,day+9999,"ym") | DATEDIF(day,day+9999,"yd") | DATEDIF(day,day+9999,"m") | ROUND(amount,2) | ROUND(any*100,-1) | MOD(amount,few)
`
  .trim()
  .split(/\s*\|\s*/)
const TIMES = 40

const between = (random: Random, from: number, to: number): number => from + random.below(to - from + 1)
const NUMBERS: Record<string, (random: Random) => number> = {
  part: random => between(random, 1, 999) / 1000,
  any: random => between(random, -4999, 4999) / 1000 + 0.0005,
  size: random => between(random, 100, 20_000) / 1000,
  amount: random => between(random, -999_999, 999_999) / 100,
  few: random => between(random, 1, 8),
  many: random => between(random, 20, 360),
  freedom: random => random.pick([1, 2, 3, 5, 10, 30, 100]),
  day: random => between(random, 40_000, 48_000),
  coupons: random => random.pick([1, 2, 4]),
  basis: random => between(random, 0, 4),
}

export function verify(office: Office): Promise<string[]> {
  const random = new Random(3)
  const others = Array.from({ length: TIMES }, () => PATTERNS).flat()
  const written = others.map(pattern => pattern.replaceAll(/(?<!")\b[a-z]+\b/g, word => String(NUMBERS[word]!(random))))
  const formulas = [...FORMULAS, ...new Set(written)]
  return differentResults({ sheets: { A: rows(formulas) } }, 'A', 7, formulas, office)
}

function rows(formulas: readonly string[]): string {
  const number = (column: string, row: number, value: number | undefined): string =>
    value === undefined ? '' : `<c r="${column}${row}"><v>${value}</v></c>`
  const texts = formulas.map((formula, at) => {
    const row = at + 1
    const region = REGIONS[at]
    const text = region ? `<c r="C${row}" t="inlineStr"><is><t>${region}</t></is></c>` : ''
    const data = region ? `${number('A', row, row)}${number('B', row, row * 10 + (at % 3))}${text}` : ''
    return `<row r="${row}">${data}${number('E', row, PAYMENTS[at])}${number('F', row, DAYS[at])}${formulaCell(at, 7, formula)}</row>`
  })
  return texts.join('')
}

// Formulas over a small sheet, by subject. Their results are those of other office programs, or what a calculator and a calendar say.

import { expect, test } from 'vitest'
import { valueWriting } from '../../number-format'
import { Calculator, Fail } from '..'
import { takesSingleValue } from '../../package/references/single-values'
import { FUNCTIONS } from '.'

/** Invoices: client, amount, day, paid. The last row is filled, but empty to the eye. */
const INVOICES: readonly (readonly (string | number | boolean | null)[])[] = [
  ['Alves', 100.1, 45_000, true],
  ['Braga', 200.2, 45_010, false],
  ['Alves', -300.3, 45_010, true],
  ['castro', 50, 45_040, 'no'],
  ['Dias', '75', null, null],
  ['', null, 45_100, false],
]

/** Values stand from A1 on. */
function openBook(
  values: typeof INVOICES,
  { locale = 'en', shortDate = 'm/d/yyyy', date1904 = false, hidden = [], isFiltered = false }: Settings = {},
): Calculator {
  // Each call makes a new book, so no case sees what another one left. The defaults are an English
  // user and days counted from 1900.
  const calculator = new Calculator({
    writing: valueWriting(locale, shortDate, date1904),
    workbook: { sheets: ['Invoices'], folder: '/', name: 'a.xlsx', money: '"$"0' },
    names: [],
    tables: [],
    otherSheets: [],
    // Time stands still, so that runs do not differ.
    clock: () => 0,
    // Noon of day 45000: `TODAY()` has to drop the half.
    now: () => 45_000.5,
  })
  for (const [row, cells] of values.entries())
    for (const [column, value] of cells.entries()) calculator.setValue({ sheet: 0, row, column }, value)
  // The hidden rows are set on the sheet itself. `isFiltered` tells whether a filter hid them,
  // which makes a difference to `SUBTOTAL`.
  Object.assign(calculator.sheets[0]!, { hiddenRows: new Set(hidden), isFiltered })
  return calculator
}

/** Numbers count to ten digits. */
function show(formula: string, settings: Settings): string {
  const calculator = openBook(INVOICES, settings)
  // The formula stands in H21, apart from the values in A1 to D6 and from the empty cells that
  // some cases take in.
  calculator.addFormula({ sheet: 0, row: 20, column: 7 }, { text: formula, kind: settings.isList ? 'spill' : 'cell' })
  const result = calculator.value(0, 20, 7)
  // `toPrecision` hides the last binary digits, and `Number` takes off the zeros it adds.
  if (typeof result === 'number') return String(Number(result.toPrecision(10)))
  // Texts come in quotes, so that "75" and 75 are different results.
  return result instanceof Fail ? result.code : typeof result === 'string' ? `"${result}"` : String(result)
}

interface Settings {
  locale?: string
  shortDate?: string
  date1904?: boolean
  /** Whether the formula may have several results. */
  isList?: boolean
  /** Rows, from 0. */
  hidden?: readonly number[]
  isFiltered?: boolean
}

/** One case a line: `formula → result`. */
function check(cases: string, settings: Settings = {}): void {
  // Lines are trimmed and empty ones dropped, so cases can be indented as the code is.
  const wanted = cases.trim().split(/\s*\n\s*/)
  // All cases are compared as one list, so a failure shows each wrong line beside its formula. The
  // arrow with its blanks parts the two halves and cannot be used within a formula.
  expect(wanted.map(line => line.split(' → ')[0]!).map(formula => `${formula} → ${show(formula, settings)}`)).toEqual(wanted)
}

test('who writes files knows which arguments take a single value', () => {
  // Arguments that repeat have no end, so the group is tried this many times.
  const MOST = 8
  for (const [name, { kinds }] of FUNCTIONS) {
    const others = kinds.at(-1)?.rest
    // The last kind carries the group that repeats. It gives way to copies of that group, laid out
    // flat, so the position also runs through groups of more than one kind.
    const given = others ? [...kinds.slice(0, -1), ...Array.from({ length: MOST }, () => others).flat()] : kinds
    const isSingle = given.map((kind, at) => [at, kind.isSingle])
    // What `takesSingleValue` says by name and position must agree with the kinds that the
    // function reads its arguments with. Positions stand beside the answers so that a failure
    // shows which argument is meant.
    expect(
      given.map((_, at) => [at, takesSingleValue(name, at)]),
      name,
    ).toEqual(isSingle)
  }
})

test('amounts are rounded as people do, and what cancels out leaves nothing', () => {
  // Doubles miss these amounts slightly: 4.35*100 is a little under 435 and 1.1*100 a little over
  // 110, so plain rounding down or up would be off by one. Likewise 0.1 + 0.2 - 0.3 would leave
  // about 5.6e-17.
  check(`
    ROUND(1.005,2) → 1.01
    ROUND(-2.5,0) → -3
    ROUND(1234.567,-2) → 1200
    ROUND(4.35*100,0)/100 → 4.35
    INT(4.35*100) → 435
    INT(-2.5) → -3
    TRUNC(-2.7) → -2
    ROUNDUP(1.1*100,0) → 110
    CEILING(-2.5,2) → -2
    FLOOR(2,-1) → #NUM!
    MROUND(1.3,0.2) → 1.4
    MOD(-7,3) → 2
    MOD(5,0) → #DIV/0!
    SUM(0.1,0.2,-0.3) → 0
    SUM(B1:B3) → 0
    IF(SUM(B1:B3)=0,"even","open") → "even"
  `)
})

test('totals count what they should of texts, truths, empty cells and errors', () => {
  // The text "75" in B5 does not count within a range, so the sum is 50, while "3" and TRUE
  // written as arguments do. A6 holds an empty text: `COUNTA` counts it, and `COUNTBLANK` does as
  // well, together with A7, B6 and B7.
  check(`
    SUM(B1:B6) → 50
    SUM("3",TRUE,2) → 6
    SUM(1/0,2) → #DIV/0!
    COUNT(A1:D6) → 9
    COUNTA(A1:A7) → 6
    COUNTBLANK(A1:B7) → 4
    AVERAGE(A1:A6) → #DIV/0!
    AVERAGEA(D1:D4) → 0.5
    MAX(A1:A3) → 0
    AND(D1:D2) → false
    AND(A1:A3) → #VALUE!
    SUMPRODUCT((A1:A4="alves")*B1:B4) → -200.2
    SUBTOTAL(9,B1:B4) → 50
    AGGREGATE(14,6,B1:B4/(A1:A4="Alves"),1) → 100.1
    MEDIAN(1,3,2,10) → 2.5
  `)
})

test('subtotals leave out rows that a filter hides, and others where that is asked', () => {
  // Row 1 from 0 is Braga with 200.2, and 50 - 200.2 is -150.2. Function 9 still counts a row
  // hidden by hand; 109 and option 5 leave it out.
  check('SUBTOTAL(9,B1:B4) → 50\nSUBTOTAL(109,B1:B4) → -150.2\nAGGREGATE(9,5,B1:B4) → -150.2\nSUM(B1:B4) → 50', { hidden: [1] })
  // With a filter, function 9 leaves the row out too.
  check('SUBTOTAL(9,B1:B4) → -150.2\nSUBTOTAL(3,A1:A4) → 3', { hidden: [1], isFiltered: true })
})

test('conditions are met as people mean them', () => {
  // "" finds the empty text in A6 as well as A7 and A8, "=" only the two cells that hold nothing.
  // The text "75" equals 75 but is not compared by size. `SUMIF` widens B1 to the size of A1:A4,
  // and the `DSUM` condition "Ana" also meets "Anabela", as it asks only for the beginning.
  check(`
    COUNTIF(A1:A6,"ALVES") → 2
    COUNTIF(A1:A6,"?l*") → 2
    COUNTIF(A1:A6,"<>Alves") → 4
    COUNTIF(A1:A8,"") → 3
    COUNTIF(A1:A8,"=") → 2
    COUNTIF(B1:B6,75) → 1
    COUNTIF(B1:B6,">=50") → 3
    COUNTIF(D1:D6,FALSE) → 2
    SUMIF(A1:A4,"Alves",B1) → -200.2
    SUMIF(C1:C4,">=3/25/2023",B1:B4) → -50.1
    SUMIFS(B1:B4,A1:A4,"Alves",B1:B4,">0") → 100.1
    SUMIFS(B1:B4,A1:A3,"Alves") → #VALUE!
    AVERAGEIF(A1:A4,"nobody",B1:B4) → #DIV/0!
    MAXIFS(B1:B4,D1:D4,TRUE) → 100.1
    DSUM({"Name","Sum";"Ana",1;"Anabela",2;"Rui",4},"Sum",{"Name";"Ana"}) → 3
    DSUM(Fees,"Sum",{"Name";"Ana"}) → #NAME?
  `)
})

test('numbers and dates within texts are read and written as the user does', () => {
  // The same book for a Portuguese user: the day comes first, the comma parts the decimals, and
  // truths have local names. The English FALSE is still understood in a condition.
  check(
    `
    SUMIF(C1:C4,">=25/03/2023",B1:B4) → -50.1
    COUNTIF(B1:B4,">100,15") → 1
    "1.234,5"+1 → 1235.5
    VALUE("50%") → 0.5
    1.5&"" → "1,5"
    TEXT(1234.5,"#.##0,00") → "1.234,50"
    TEXT(45000,"dd/mm/aaaa") → "15/03/2023"
    TEXT(45000,"mmmm") → "março"
    FIXED(1234.567,1) → "1.234,6"
    DATEVALUE("15/03/2023") → 45000
    COUNTIF(D1:D6,"Verdadeiro") → 2
    COUNTIF(D1:D6,"<>FALSE") → 4
    D1&"" → "VERDADEIRO"
    IF("falso",1,2) → 2
  `,
    { locale: 'pt', shortDate: 'dd/mm/yyyy' },
  )
})

test('look-ups find the first that is the same, or the last that is not larger', () => {
  // Day 45010 stands in rows 2 and 3: an exact search gives the first, the sorted one the last. In
  // `LOOKUP(2,1/(...))` the rows that do not match are errors and the others 1, so 2 is larger
  // than all and the last match, row 3, is found.
  check(`
    VLOOKUP("braga",A1:B4,2,FALSE) → 200.2
    VLOOKUP("B*",A1:B4,2,0) → 200.2
    VLOOKUP("x",A1:B4,2,FALSE) → #N/A
    VLOOKUP("Alves",A1:B4,3,FALSE) → #REF!
    VLOOKUP(45010,C1:D4,2) → true
    MATCH(45010,C1:C4,0) → 2
    MATCH(45010,C1:C4) → 3
    MATCH(45011,C1:C6) → 3
    MATCH(25,{50,40,30,20},-1) → 3
    MATCH(3,{1,2,3,3,3,4}) → 5
    LOOKUP(20,{"a",2,"b",4},{1,2,3,4}) → 4
    LOOKUP(2,1/(A1:A4="Alves"),B1:B4) → -300.3
    HLOOKUP("b",{"a","b";1,2},2,FALSE) → 2
    XLOOKUP("Rui",A1:A4,B1:B4,"none") → "none"
    XLOOKUP(45020,C1:C4,B1:B4,,-1) → 200.2
    XMATCH("Alves",A1:A4,0,-1) → 3
  `)
})

test('days are those of the calendar, and of the one that workbooks have', () => {
  // Day 60 is 29 February 1900, which the real calendar lacks but workbooks have. Dates past the
  // end of a month run on, so 30 February 2024 is 1 March, while `EDATE` and `EOMONTH` from 31
  // January stop at 29 February.
  check(`
    DATE(2024,2,30) → 45352
    DATE(1900,2,29) → 60
    DAY(60) → 29
    YEAR(0) → 1900
    WEEKDAY(1) → 1
    EDATE(45322,1) → 45351
    EOMONTH(45322,1) → 45351
    DATEDIF(45000,45352,"md") → 15
    DATEDIF(44000,45000,"y") → 2
    DAYS360(45322,45351) → 29
    YEARFRAC(37622,36893,1) → 1.997260274
    NETWORKDAYS(45292,45322,45292) → 22
    WORKDAY(45292,-5) → 45285
    WEEKNUM(44197,21) → 53
    TEXT(TIME(0,13,0),"hh:mm") → "00:13"
    MINUTE(TIME(0,13,0)) → 13
    TODAY() → 45000
  `)
  // Here day 0 is 1 January 1904, a Friday, and the written date must come out the same as from
  // 1900.
  check('DATE(1904,1,2) → 1\nYEAR(0) → 1904\nWEEKDAY(0) → 6\nTEXT(DATE(2024,2,29),"yyyy-mm-dd") → "2024-02-29"', { date1904: true })
})

test('texts are cut, joined and searched', () => {
  // `SEARCH` takes wildcards and ignores case. `REPT` would give 40000 characters, more than the
  // 32767 a cell can hold. A negative number in `TEXTAFTER` counts from the end.
  check(
    `
    MID("contract",2,3) → "ont"
    RIGHT("abc",0) → ""
    LEFT("abc",-1) → #VALUE!
    SUBSTITUTE("a-b-c","-","+",2) → "a-b+c"
    SEARCH("n?r","a North") → 3
    FIND("x","abc") → #VALUE!
    PROPER("joão d'ávila") → "João D'Ávila"
    TEXTJOIN(", ",TRUE,A1:A2,"",A6) → "Alves, Braga"
    TEXTBEFORE("12/2024 A","/") → "12"
    TEXTAFTER("a-b-c","-",-1) → "c"
    REPT("ab",20000) → #VALUE!
    CHAR(128) → "€"
    DOLLAR(-1234.5) → "($1,234.50)"
    TEXT(0.285,"0%") → "29%"
  `,
  )
})

test('lists are sorted, filtered and put together', () => {
  // `TEXTJOIN` makes one text of a list, row by row, so a single cell shows the order: `WRAPCOLS`
  // fills columns 1, 2 and 3, x, which read across are 1, 3, 2, x. In `SORTBY` Braga and the
  // second Alves share a day, and the smaller amount puts Alves first.
  check(
    `
    TEXTJOIN(" ",FALSE,SORT(A1:A5,1,-1)) → "Dias castro Braga Alves Alves"
    TEXTJOIN(" ",FALSE,UNIQUE(A1:A5)) → "Alves Braga castro Dias"
    TEXTJOIN(" ",FALSE,SORTBY(A1:A4,C1:C4,-1,B1:B4)) → "castro Alves Braga Alves"
    SUM(FILTER(B1:B4,A1:A4="Alves")) → -200.2
    FILTER(B1:B4,A1:A4="x","none") → "none"
    FILTER(B1:B4,A1:A4="x") → #CALC!
    SUM(SEQUENCE(4,5)) → 210
    ROWS(VSTACK(A1:A3,B1:B2)) → 5
    SUM(TAKE(B1:B4,-2)) → -250.3
    SUM(ROW(A1:A4)) → 10
    SUM(LEN(A1:A4)) → 21
    MDETERM({3,6,1;1,1,0;3,10,2}) → 1
    SUM(MMULT({1,3;7,2},{2,0;0,2})) → 26
    TEXTJOIN(",",FALSE,TEXTSPLIT("1,2;3",",",";",,,"-")) → "1,2,3,-"
    TEXTJOIN(",",FALSE,WRAPCOLS({1,2,3},2,"x")) → "1,3,2,x"
    TEXTJOIN(",",FALSE,EXPAND({1,2},2,3,"-")) → "1,2,-,-,-,-"
    TEXTJOIN(",",FALSE,CHOOSECOLS({1,2,3;4,5,6},-1,1)) → "3,1,6,4"
    TEXTJOIN(",",FALSE,XLOOKUP("b",{"a";"b"},{1,2;3,4})) → "3,4"
    TEXTJOIN(",",FALSE,UNIQUE({1,2,2,3},TRUE,TRUE)) → "1,3"
  `,
    { isList: true },
  )
})

test('loans, payments and bonds come out as banks have them', () => {
  // Money paid out is negative. At rate 0 the payment is simply 1000 / 10, which the usual formula
  // could not give, as it divides by the rate. Two incomes without an expense have no rate of
  // return, so `IRR` is an error.
  check(`
    PMT(0.08/12,10,10000) → -1037.032089
    PMT(0,10,1000) → -100
    IPMT(0.1/12,1,36,8000) → -66.66666667
    PPMT(0.08,10,10,200000) → -27598.05346
    CUMPRINC(0.09/12,360,125000,13,24,0) → -934.1071234
    RATE(48,-200,8000)*12 → 0.09241766986
    NPER(0.01,-100,1000) → 10.58864446
    NPV(0.1,-10000,3000,4200,6800) → 1188.443412
    ROUND(NPV(0.1,B1:C2)-NPV(0.1,B1,C1,B2,C2),6) → 0
    IRR({-70000,12000,15000,18000,21000}) → -0.02124484827
    IRR({100,200}) → #NUM!
    XIRR({-10000,2750,4250,3250,2750},{39448,39508,39751,39859,39904}) → 0.3733625335
    DB(1000000,100000,6,7,7) → 15845.09847
    VDB(2400,300,10,0,0.875,1.5) → 315
    PRICE(39493,43054,0.0575,0.065,100,2,0) → 94.63436162
    YIELD(39493,42689,0.0575,95.04287,100,2,0) → 0.06500000688
    DURATION(43282,54058,0.08,0.09,2,1) → 10.91914528
  `)
})

test('statistics and distributions come out as in tables of them', () => {
  // Some can be worked out by hand: the two equal values hold ranks 2 and 3, so 2.5; the quartile
  // lies at 0.25 * 11 = 2.75; the points of `LINEST` lie on 2x + 1, whose second figure is the 1.
  check(`
    STDEV(1,2,3,4) → 1.290994449
    PERCENTILE.EXC({1,2,3,4,5,6,7,8,9,10},0.25) → 2.75
    RANK.AVG(2,{1,2,2,3}) → 2.5
    FORECAST(30,{6,7,9,15,21},{20,28,31,38,40}) → 10.60725309
    INDEX(LINEST({1,9,5,7},{0,4,2,3}),1,2) → 1
    GROWTH({2,4,8},{1,2,3},4) → 16
    NORM.DIST(42,40,1.5,TRUE) → 0.9087887803
    NORM.S.INV(0.908789) → 1.333334673
    T.INV.2T(0.546449,60) → 0.6065330758
    F.DIST.RT(15.20686486,6,4) → 0.01
    CHISQ.INV.RT(0.050001,10) → 18.30697346
    BINOM.INV(0,0.9,0.9) → 0
    BINOM.DIST(600,1000,0.58,TRUE) → 0.9057092846
    GAMMA(2.5) → 1.329340388
    T.TEST({3,4,5,8,9,1,2,4,5},{6,19,3,2,14,4,5,17,1},2,1) → 0.1960157849
  `)
})

test('numbers are written in other systems and units', () => {
  // Ten hexadecimal digits from FFFFFFFF5B lie 165 below 16 ** 10, so they mean -165. Feet and
  // seconds measure different things, hence the missing value.
  check(`
    DEC2BIN(-100) → "1110011100"
    HEX2DEC("FFFFFFFF5B") → -165
    HEX2BIN("FF",4) → #NUM!
    ROMAN(499,4) → "ID"
    ARABIC("MMXXIV") → 2024
    IMPRODUCT("3+4i","5-3i") → "27+11i"
    CONVERT(68,"F","C") → 20
    CONVERT(10,"km2","ha") → 1000
    CONVERT(2.5,"ft","sec") → #N/A
    BITXOR(5,3) → 6
  `)
})

test('numbers beyond all measure are answered at once', () => {
  // Each of these would take very long, or very much memory, if it were counted step by step: the
  // `SUBSTITUTE` alone would write 32000 * 32000 characters. They must be solved in few steps or
  // refused beforehand. `WRAPROWS` is allowed, as its three values fit in one row, of which the
  // first is shown.
  check(`
    BINOM.INV(1000000000,0.5,0.5) → 500000000
    HYPGEOM.DIST(400000000,500000000,500000000,1000000000,TRUE) → 1
    VDB(1000,1,1E9,0,1E9) → #NUM!
    CUMIPMT(0.01,1E9,1000,1,1E9,0) → #NUM!
    EDATE(45000,1E300) → #NUM!
    SUBSTITUTE(REPT("a",32000),"a",REPT("b",32000)) → #VALUE!
    SEQUENCE(1E9,1E9) → #NUM!
    WRAPROWS({1,2,3},1E9) → 1
  `)
})

test('sums and counts beside each row of a ledger follow what changes above them', () => {
  // Every seventh row is a text, so that sums must pass over it and counts have something to find.
  const amounts: (number | string | null)[] = Array.from({ length: 90 }, (_, row) => (row % 7 === 0 ? 'carried' : (row % 5) / 10))
  const ledger = openBook(amounts.map(amount => [amount]))
  for (const row of amounts.keys()) {
    // The first range grows by a row each time, the second stays the same. A change in the first
    // 40 rows therefore counts twice from its own row on.
    ledger.addFormula({ sheet: 0, row, column: 1 }, { text: `SUM(A$1:A${row + 1},A$1:A40)`, kind: 'cell' })
    ledger.addFormula({ sheet: 0, row, column: 2 }, { text: `COUNTIF(A$1:A${row + 1},"carried")`, kind: 'cell' })
  }
  // The plain sum to compare with: texts and empty cells are 0.
  const sumOf = (list: typeof amounts): number => list.reduce<number>((sum, one) => sum + (typeof one === 'number' ? one : 0), 0)
  // A text becomes a number, a number changes, a cell is emptied, a number becomes a text in
  // another case, and a text stops matching because the condition wants the whole of it.
  for (const [row, amount] of [
    [0, 1],
    [50, -200.5],
    [89, null],
    [50, 'Carried'],
    [7, 'carried over'],
  ] as const) {
    amounts[row] = amount
    ledger.setValue({ sheet: 0, row, column: 0 }, amount)
    // The new value must be in place before `renew` names the cell that changed.
    ledger.renew([{ sheet: 0, row, column: 0 }])
    // From the end, as a screen that stands there asks first.
    for (const at of [89, ...amounts.keys()]) {
      const above = amounts.slice(0, at + 1)
      // Only nine decimals are compared, since adding in another order rounds differently.
      expect(ledger.value(0, at, 1)).toBeCloseTo(sumOf(above) + sumOf(amounts.slice(0, 40)), 9)
      // Capitals do not matter to `COUNTIF`, so the plain count ignores them too.
      expect(ledger.value(0, at, 2)).toBe(above.filter(one => String(one).toLowerCase() === 'carried').length)
    }
  }
})

import { expect, test } from 'vitest'
import { numbersFrom } from '../../../../test/fakes/random-numbers'
import { columnToLetters, lettersToColumn, toA1Address } from './a1'
import { moveRefRange, shiftFormulaText, translateSharedFormula } from './formula-references'
import { withFutureFunctionMarkers, withoutFutureFunctionMarkers } from './future-functions'
import { isArrayFormula } from './array-formulas'
import {
  SheetMap,
  formatSheetQualifier,
  formulaReferencesSheet,
  renameHyperlinkLocation,
  renameSheetInFormula,
  withoutSheetInRanges,
} from './sheet-names'
import { toSheetShifts, type ShiftingOp } from './shifts'

const shift = (formula: string, ops: ShiftingOp[], home: string | undefined = 'Data', edited = 'Data'): string =>
  shiftFormulaText(formula, { sheets: new SheetMap([[edited, toSheetShifts(ops)]]), home })

const rowsIn: ShiftingOp[] = [{ kind: 'insert-rows', index: 4, count: 2 }]
const rowsOut: ShiftingOp[] = [{ kind: 'remove-rows', index: 4, count: 2 }]
const columnIn: ShiftingOp[] = [{ kind: 'insert-cols', index: 1, count: 1 }]
const top: ShiftingOp[] = [{ kind: 'insert-rows', index: 0, count: 1 }]

test('addresses follow the letters of the columns', () => {
  for (const [column, letters] of [
    [0, 'A'],
    [25, 'Z'],
    [26, 'AA'],
    [701, 'ZZ'],
    [702, 'AAA'],
    [16_383, 'XFD'],
  ] as const) {
    expect(columnToLetters(column)).toBe(letters)
    expect(lettersToColumn(letters)).toBe(column)
  }
  expect(toA1Address(1_048_575, 16_383)).toBe('XFD1048576')
  expect(() => toA1Address(-1, 0)).toThrow('Invalid cell coordinates: -1,0')
})

test('references move with their cells', () => {
  for (const [ops, formula, shifted] of [
    [rowsIn, 'A5+A4+$A$5', 'A7+A4+$A$7'],
    [rowsIn, 'SUM(A1:A5,A5:A9,5:5,B:B)', 'SUM(A1:A7,A7:A11,7:7,B:B)'],
    [rowsIn, 'SUM(A9:A1)', 'SUM(A11:A1)'],
    [rowsIn, 'sum(a5:$b$6)', 'sum(A7:$B$8)'],
    [rowsIn, 'SUM(OFFSET(A1,1,1):B5)+INDEX(A5:A9,2):INDEX(B5:B9,2)', 'SUM(OFFSET(A1,1,1):B7)+INDEX(A7:A11,2):INDEX(B7:B11,2)'],
    [rowsOut, 'A7+SUM(A4:A6)+SUM(A4:A10)+SUM(A5:A8)+SUM(3:8)', 'A5+SUM(A4:A4)+SUM(A4:A8)+SUM(A5:A6)+SUM(3:6)'],
    [columnIn, 'A1+B1+SUM(A:B)+SUM($B:$B)', 'A1+C1+SUM(A:C)+SUM($C:$C)'],
    [[{ kind: 'move-rows', index: 2, count: 2, before: 6 }], 'A3+A5+SUM(A3:A4)+SUM(A2:A7)', 'A5+A3+SUM(A5:A6)+SUM(A2:A7)'],
    [[{ kind: 'move-rows', index: 5, count: 1, before: 2 }], 'A6+A3+A5+A2', 'A3+A4+A6+A2'],
    // Down to the last row: the end stays on the sheet. All rows stay all rows.
    [top, 'SUM(A2:A1048576)+SUM(A1:A1048576)', 'SUM(A3:A1048576)+SUM(A1:A1048576)'],
    [[...rowsIn, ...columnIn], 'B5', 'C7'],
  ] as [ShiftingOp[], string, string][]) {
    expect(shift(formula, ops), formula).toBe(shifted)
  }
})

test('what only looks like a reference stays', () => {
  for (const formula of [
    '"B5"&"say ""B5"""',
    'LOG10(A1)+Log10 (A1)',
    'YTD2024+XFE5+A1048577+A0',
    'Rate5x+_A5+A5.b+Übertrag5',
    "SUM(Sales[Q5])+Sales[[#Totals],[A5]]+Sales[It''s [A5]]",
    "[1]Data!$A$5+'[1]Data'!A5+[1]Data!A5:B6+[Book.xlsx]Data!5:6+[1]!Total5",
    "Other!A5+'Data sheet'!A5+Data:Other!A5+'Data:My Sheet'!A5",
    'Data!#REF!+#REF!A5',
  ]) {
    expect(shift(formula, rowsIn), formula).toBe(formula)
  }
  expect(shift('"a"&Sales[Q5]&A5', rowsIn)).toBe('"a"&Sales[Q5]&A7')
})

test('a sheet is named, or meant by the place of the formula', () => {
  for (const [formula, home, edited, shifted] of [
    ['A5+Data!A5', 'Other', 'Data', 'A5+Data!A7'],
    ["A5+'My Sheet'!A5:B5", undefined, 'My Sheet', "A5+'My Sheet'!A7:B7"],
    ['A5+データ・1!A5', 'Other', 'データ・1', 'A5+データ・1!A7'],
    ["'It''s'!A5+'IT''S'!A5", 'Other', "It's", "'It''s'!A7+'IT''S'!A7"],
    ['Data!A5:Data!B5+A5:Data!B5', 'Data', 'Data', 'Data!A7:Data!B7+A7:Data!B7'],
  ] as const) {
    expect(shift(formula, rowsIn, home, edited)).toBe(shifted)
  }
})

test('a change that would leave a reference without its cells is refused', () => {
  for (const [ops, formula, message] of [
    [rowsOut, 'A7+A6', 'A formula references the deleted range (A6) — deletion aborted.'],
    [rowsOut, 'SUM($A$5:A6)', 'A formula references the deleted range ($A$5:A6) — deletion aborted.'],
    [
      [{ kind: 'move-rows', index: 2, count: 2, before: 6 }],
      'SUM(A3:A5)',
      'A range partially overlaps the moved rows — the move cannot be saved.',
    ],
    [[{ kind: 'move-rows', index: 2, count: 2, before: 4 }], 'A1', 'A row move has a target inside the moved block — aborted.'],
    [top, 'A1048576', 'Inserting rows or columns would push A1048576, which a formula uses, off the sheet — aborted.'],
  ] as [ShiftingOp[], string, string][]) {
    expect(() => shift(formula, ops), formula).toThrow(message)
  }
})

test('ranges in attributes are written without marks, other texts stay', () => {
  const shifts = toSheetShifts(rowsIn)
  expect(['$A$5', 'A1:B9', 'A:C', '5:6', '', 'x'].map(range => moveRefRange(range, shifts))).toEqual([
    'A7',
    'A1:B11',
    'A:C',
    '7:8',
    '',
    'x',
  ])
  expect(moveRefRange('A5:C6', toSheetShifts(rowsOut))).toBeNull()
})

test('a shared formula is copied by its relative references', () => {
  expect(translateSharedFormula('A1*$B$1+B$2+Data!A1+T[A1]+SUM(A:A,1:1)', 2, 1)).toBe('B3*$B$1+C$2+Data!B3+T[A1]+SUM(B:B,3:3)')
  expect(translateSharedFormula('A1', -1, 0)).toBeNull()
  expect(translateSharedFormula('XFD1+$A$1', 0, 1)).toBeNull()
})

test('inserting rows or columns and removing them again gives the old formula back, whatever it is', () => {
  const random = numbersFrom(7)
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!
  const cell = (): string => `${pick(['', '$'])}${pick(['A', 'C', 'Z', 'AA', 'XEZ'])}${pick(['', '$'])}${1 + random(60)}`
  const term = (): string =>
    pick([
      cell,
      () => `SUM(${cell()}:${cell()})`,
      () => 'SUM(B:D)',
      () => '"A5"',
      () => `Data!${cell()}`,
      () => 'T[A5]',
      () => '[1]Data!A5',
    ])()
  for (let round = 0; round < 300; round++) {
    const formula = Array.from({ length: 1 + random(5) }, term).join(pick(['+', ',', '&']))
    const axis = pick(['rows', 'cols'] as const)
    const block = { index: random(50), count: 1 + random(3) }
    const inserted = shift(formula, [{ kind: `insert-${axis}`, ...block }])
    expect(shift(inserted, [{ kind: `remove-${axis}`, ...block }]), formula).toBe(formula)
    expect(
      shift(formula, [
        { kind: `insert-${axis}`, ...block },
        { kind: `remove-${axis}`, ...block },
      ]),
    ).toBe(formula)
  }
})

test('a renamed sheet is renamed wherever a formula names it', () => {
  const renames = new SheetMap([
    ['Sheet1', 'Q1 Data'],
    ['A', 'B'],
    ['B', 'A'],
    ["It's", 'Its'],
  ])
  for (const [formula, renamed] of [
    ['SUM(Sheet1!A1:B2)+Sheet10!A1&"Sheet1!A1"', `SUM('Q1 Data'!A1:B2)+Sheet10!A1&"Sheet1!A1"`],
    ['A!C1+B!C1', 'B!C1+A!C1'],
    ["'It''s'!A1+sheet1!A1", "Its!A1+'Q1 Data'!A1"],
    ["[1]Sheet1!$A$5+'[1]Sheet1'!A5+T[Sheet1!A1]", "[1]Sheet1!$A$5+'[1]Sheet1'!A5+T[Sheet1!A1]"],
    ['Sheet1!Rate+SUM(Sheet1:Sheet3!A1)+Sheet1!#REF!', `'Q1 Data'!Rate+SUM('Q1 Data:Sheet3'!A1)+'Q1 Data'!#REF!`],
  ] as const) {
    expect(renameSheetInFormula(formula, renames), formula).toBe(renamed)
  }
  expect(['Sheet2', 'My Sheet', '2024', 'A1', 'true', 'R1C2', "It's"].map(formatSheetQualifier)).toEqual([
    'Sheet2',
    "'My Sheet'",
    "'2024'",
    "'A1'",
    "'true'",
    "'R1C2'",
    "'It''s'",
  ])
  expect(["'It''s'!A1", 'Sheet1!Rate', 'Rate', 'Other!A1'].map(location => renameHyperlinkLocation(location, renames))).toEqual([
    'Its!A1',
    "'Q1 Data'!Rate",
    null,
    null,
  ])
  expect(['SHEET1!A1', '"Sheet1!A1"', '[1]Sheet1!A1', 'Sheet10!A1'].map(formula => formulaReferencesSheet(formula, 'Sheet1'))).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test('a range of sheets goes on without the one at its end', () => {
  const order = ['Jan', "Feb's", 'Mar', 'Apr']
  for (const [formula, gone, left] of [
    ['SUM(Jan:Mar!A1)+Mar!A1', 'Mar', "SUM('Jan:Feb''s'!A1)+Mar!A1"],
    ['SUM(jan:Apr!A1)', 'Jan', "SUM('Feb''s:Apr'!A1)"],
    ['SUM(Apr:Mar!A1)', 'Apr', 'SUM(Mar!A1)'],
    ['SUM(Jan:Mar!A1)&"Jan:Mar!A1"', "Feb's", 'SUM(Jan:Mar!A1)&"Jan:Mar!A1"'],
  ] as const)
    expect(withoutSheetInRanges(formula, gone, order)).toBe(left)
})

test('functions younger than the file format are marked, and nothing that only looks like one', () => {
  for (const [formula, stored] of [
    ['xlookup(A1,B:B,C:C)', '_xlfn.XLOOKUP(A1,B:B,C:C)'],
    ['SUM(SORT(FILTER(A1:A9,B1:B9>0)))', 'SUM(_xlfn._xlws.SORT(_xlfn._xlws.FILTER(A1:A9,B1:B9>0)))'],
    ['_xlfn.CONCAT(A1)+sum(A1)+DAYS+MYDAYS(1)', '_xlfn.CONCAT(A1)+sum(A1)+DAYS+MYDAYS(1)'],
    ['"IFS("&IFS (A1,1)', '"IFS("&_xlfn.IFS (A1,1)'],
    ["'Paid days (net)'!A1+T[Days (net)]+Data!Map(1)", "'Paid days (net)'!A1+T[Days (net)]+Data!Map(1)"],
    ['LET(x,1,x+1)', '_xlfn.LET(_xlpm.x,1,_xlpm.x+1)'],
    [
      'LET(rate, rate*2, f, LAMBDA(a,b,a*b+rate), f(1,2))+rate',
      '_xlfn.LET(_xlpm.rate, rate*2, _xlpm.f, _xlfn.LAMBDA(_xlpm.a,_xlpm.b,_xlpm.a*_xlpm.b+_xlpm.rate), _xlpm.f(1,2))+rate',
    ],
    [
      '_xlfn.LET(_xlpm.x,{1,2},_xlpm.x)+MAP(A1:A3,LAMBDA(v,v&"v"))',
      '_xlfn.LET(_xlpm.x,{1,2},_xlpm.x)+_xlfn.MAP(A1:A3,_xlfn.LAMBDA(_xlpm.v,_xlpm.v&"v"))',
    ],
    ['WORKDAY.INTL(A1,5)+NETWORKDAYS.INTL(A1,B1)', 'WORKDAY.INTL(A1,5)+NETWORKDAYS.INTL(A1,B1)'],
    ['SUM(A1#)+SUM(\'My data\'!B2#)&"A1#"', 'SUM(_xlfn.ANCHORARRAY(A1))+SUM(_xlfn.ANCHORARRAY(\'My data\'!B2))&"A1#"'],
  ] as const) {
    expect(withFutureFunctionMarkers(formula)).toBe(stored)
    const shown = withoutFutureFunctionMarkers(stored)
    expect(shown.replace(/"[^"]*"/g, '')).not.toMatch(/_xl(?:fn|ws|pm)\./)
    expect(withFutureFunctionMarkers(shown)).toBe(stored)
  }
})

test('"@" is written only where a formula would take many values without it', () => {
  const formula = `@A1:A9*2+@'My data'!B1:B9&T[@Net]&"a@b"`
  expect(withFutureFunctionMarkers(formula)).toBe(`A1:A9*2+'My data'!B1:B9&T[@Net]&"a@b"`)
  expect(withFutureFunctionMarkers(formula, true)).toBe(`_xlfn.SINGLE(A1:A9)*2+_xlfn.SINGLE('My data'!B1:B9)&T[@Net]&"a@b"`)
})

test('a formula says so where other programs would take one value in place of many', () => {
  for (const [formula, isArray] of [
    ['SUM(A1:A5)+MAX(B:B,1)*2', false],
    ['SUMIFS(B2:B6,A2:A6,"Paid",C2:C6,">="&D1)', false],
    ['IFERROR(VLOOKUP(A2,Rates!A:C,3,0),"")', false],
    ['INDEX(B2:B9,MATCH(A1,A2:A9,0))/12', false],
    ['SUMPRODUCT((A1:A9="x")*B1:B9)+SUMPRODUCT(LEN(A1:A9))', false],
    ['IF(A1>2,SUM(B1:B9),0)&" A1:A5*2"', false],
    ['SUM(IF(A1>2,B1:B9,C1:C9))', false],
    ['ROUND(Rate*B2,2)+SUM(Rate,2)+IF(Rate>1,Rate,2)', false],
    ['SUM(Sales[Net])+Sales[@Net]*2+Sales[[#This Row],[Net]]', false],
    ["SUM('Other sheet'!A1:B2)", false],
    ['SUM(IF(A2:A6="Paid",B2:B6))', true],
    ['A1:A5*2', true],
    ['SUM(IF(C1=A1:A5,1))', true],
    ['A1:A5', true],
    ["'Other sheet'!A1:A5", true],
    ['IF(A1,B1:B9,"")', true],
    ['MAX(LEN(A1:A9))', true],
    ['MAX(ABS(A1:A9))', true],
    ['SUM(COMBIN(A1:A9,2))', true],
    ['SUM(NPV(0.1,A1:A9))', false],
    ['SUM(COUNTIF(A1:A9,{"a","b"}))', true],
    ['INDEX(C:C,MATCH(1,(A:A="x")*(B:B=2),0))', true],
    ['TEXTJOIN(", ",TRUE,IF(Sales[State]="open",Sales[Client],""))', true],
    ['SUM(IF(State="Paid",Amount))', true],
    ['SORT(UNIQUE(Sheet1!I2:I5001))', true],
  ] as const)
    expect(isArrayFormula(formula), formula).toBe(isArray)
})

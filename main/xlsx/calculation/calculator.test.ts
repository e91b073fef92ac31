import { expect, test } from 'vitest'
import { valueWriting } from '../number-format'
import { parseA1 } from '../package'
import { Calculator, Fail, type CalculatorOptions, type Scalar } from '.'

/** `B1` on the first sheet, `L!B1` on that. */
function placeOf({ workbook }: Calculator, address: string): { sheet: number; row: number; column: number } {
  const [cell = '', sheet = workbook.sheets[0]!] = address.split('!').toReversed()
  return { sheet: workbook.sheets.indexOf(sheet), ...parseA1(cell)! }
}

function open(cells: Record<string, Scalar>, options: Partial<CalculatorOptions> = {}): Calculator {
  const calculator = new Calculator({
    writing: valueWriting('en'),
    workbook: { sheets: ['A', 'L'], folder: '/', name: 'a.xlsx', money: '"$"0' },
    names: [],
    tables: [],
    otherSheets: [],
    now: () => 45_000,
    clock: () => 0,
    ...options,
  })
  put(calculator, cells)
  return calculator
}

/** What begins with "=" is a formula whose results may take any number of cells, "{=" an older one of a single cell. */
function put(calculator: Calculator, cells: Record<string, Scalar>): void {
  for (const [address, content] of Object.entries(cells)) {
    const place = placeOf(calculator, address)
    calculator.clear(place)
    const [, brace, text] = /^(\{?)=(.*)$/s.exec(typeof content === 'string' ? content : '') ?? []
    if (text === undefined) calculator.setValue(place, content)
    else calculator.addFormula(place, { text, kind: brace ? 'cell' : 'spill' })
    calculator.renew([place])
  }
  calculator.settle()
}

function show(calculator: Calculator, addresses: string): string {
  const values = addresses.split(' ').map(address => {
    const { sheet, row, column } = placeOf(calculator, address)
    const value = calculator.value(sheet, row, column)
    return value instanceof Fail ? value.code : String(value ?? '')
  })
  return values.join(' ')
}

test('formulas are read as other programs read them', () => {
  const calculator = open(
    { A1: 2, A2: 3, A3: 5, B1: 10, B2: 20, B3: 30, 'L!A1': 7, 'L!B2': 8 },
    {
      names: [
        { name: 'Left', formula: 'A!XFD1' },
        { name: 'Rate', formula: '5', sheet: 1 },
        { name: 'Twice', formula: 'LAMBDA(x,x*2)' },
      ],
    },
  )
  for (const [formula, result] of [
    ['-A1^2', '4'],
    ['2^-1*10%', '0.05'],
    ['A1&A2+1', '24'],
    ['1=1=TRUE', 'true'],
    ['SUM(A1:B3 B2:C9)', '50'],
    ['SUM((A1:A2,B3))', '35'],
    ['SUM(A:L!A1:B2)', '50'],
    ['SUM(B3:INDEX(A:A,2))', '58'],
    ['SUM({1,2;3,4}*A1)', '20'],
    ['"a""b"&\'L\'!A1', 'a"b7'],
    ['Left*2', '0'],
    ['L!Rate+[0]!Twice(4)', '13'],
    ['LET(x,A1,LAMBDA(y,x+y)(3))', '5'],
    ['LET(f,LAMBDA(f,n,IF(n<2,1,n*f(f,n-1))),f(f,5))', '120'],
    ['SUM(BYROW(A1:B3,SUM))', '70'],
    ['IF(A1:A3>2,"more",A1:A3)', '2'],
    ['CHOOSE(2,1/0,"b")&IFERROR(1/0,"none")', 'bnone'],
    ['SUM(OFFSET(A3,0,0,-2,2))', '58'],
    ['SUM(INDIRECT("L!A1:B"&A1))', '15'],
    ['A1+', '#ERROR!'],
    ['nosuch(1)', '#NAME?'],
    ['nosuch+1', '#NAME?'],
    [`${'('.repeat(9000)}1`, '#ERROR!'],
  ] as const) {
    put(calculator, { D1: `=${formula}` })
    expect(show(calculator, 'D1'), formula).toBe(result)
  }
})

test('names and sheets that look like addresses are no addresses, in whatever row they are read', () => {
  const names = ['10', '20', '30'].map((formula, at) => ({ name: `YTD${at}`, formula }))
  const workbook = { sheets: ['A', 'Q1', 'Q2', 'Q3'], folder: '/', name: 'a.xlsx', money: '"$"0' }
  const cells = { 'Q1!B1': 1, 'Q2!B1': 2, 'Q3!B1': 4, C1: '=SUM(Q1:Q3!$B$1)', C2: '=SUM(Q2:Q3!$B$1)' }
  const calculator = open({ A1: '=YTD0', A2: '=YTD1', A3: '=YTD2', ...cells }, { names, workbook })
  expect(show(calculator, 'A1 A2 A3 C1 C2')).toBe('10 20 30 7 6')
})

test('results take as many cells as there are, unless something is in their way', () => {
  const calculator = open({ A1: 1, A2: 2, A3: 3, C1: '=FILTER(A1:A3,A1:A3>1)', D1: '{=SUM(C1:C9)', E1: '{=SUM(C1#)' })
  const shown: string[] = []
  const changes: Record<string, Scalar>[] = [{}, { A1: 4 }, { C3: 'x' }, { C3: null }, { A2: 0, A3: 0 }, { C1: 7 }]
  for (const change of changes) {
    put(calculator, change)
    shown.push(show(calculator, 'C1 C2 C3 D1'))
  }
  expect(shown).toEqual(['2 3  5', '4 2 3 9', '#SPILL!  x #SPILL!', '4 2 3 9', '4   4', '7   7'])
  expect(show(open({ A1048570: '=SEQUENCE(20)' }), 'A1048570')).toBe('#SPILL!')
})

test('long chains end, and what needs itself says so', () => {
  const chain = Object.fromEntries(Array.from({ length: 20_000 }, (_, at) => [`A${at + 1}`, `{=A${at + 2}+1`]))
  const calculator = open({ ...chain, A20001: 1, B1: '{=B2', B2: '{=B3', B3: '{=IF(C1,B1,5)', C1: false })
  expect(show(calculator, 'A1 B1')).toBe('20001 5')
  put(calculator, { C1: true, A20001: 2 })
  expect(show(calculator, 'A1 B1 B3')).toBe('20002 #CIRC! #CIRC!')
  put(calculator, { C1: false })
  expect(show(calculator, 'B1 B3')).toBe('5 5')
  // Whatever the other conditions leave to be looked at.
  expect(show(open({ A1: 'open', B1: '{=COUNTIFS(A1:A3,"paid",B1:B3,">0")' }), 'B1')).toBe('#CIRC!')
})

test('long formulas may wait for each other, too', () => {
  const chain = Object.fromEntries(Array.from({ length: 200 }, (_, at) => [`A${at + 1}`, `{=A${at + 2}+1${'+0'.repeat(1000)}`]))
  expect(show(open({ ...chain, A201: 1 }), 'A1')).toBe('201')
})

test('what is calculated on the way does not change how many cells meet a condition', () => {
  const rows = Array.from({ length: 99 }, (_, at) => ({ [`A${at + 2}`]: 'x', [`B${at + 2}`]: 1 }))
  const counts = { C1: '{=COUNTIF(A2:A40,"x")', D1: '{=COUNTIF(A2:A40,"x")', B2: '{=COUNTIF(A2:A100,"x")' }
  for (const [formula, result] of [
    ['COUNTIFS(A2:A40,"x",B2:B40,">0")', '39'],
    ['COUNTIFS(A2:A40,"x",B2:B40,"<>y")', '39'],
    ['SUMIF(A2:A40,"x",B2:B40)', '137'],
  ]) {
    const cells: Record<string, Scalar> = Object.assign({}, ...rows, counts, { E1: `{=${formula}` })
    expect(show(open(cells), 'C1 D1 E1'), formula).toBe(`39 39 ${result}`)
  }
})

test('where a workbook allows it, what needs itself goes round until it comes to rest', () => {
  // Interest on the mean of what is owed before and after it.
  const cells = { A1: 1000, A2: 0.1, A3: '{=A2*(A1+A4)/2', A4: '{=A1+A3', A5: '{=A4*2' }
  const calculator = open(cells, { circles: { mostRounds: 100, leastChange: 1e-9 } })
  expect(Number(show(calculator, 'A5'))).toBeCloseTo(2210.526, 3)
  put(calculator, { A1: 2000 })
  expect(Number(show(calculator, 'A5'))).toBeCloseTo(4421.053, 3)
  expect(show(open(cells), 'A3 A4 A5')).toBe('#CIRC! #CIRC! #CIRC!')
})

test('a formula that takes too long is given up, and others go on', () => {
  let milliseconds = 0
  const calculator = open({ A1: '{=SUM(MAKEARRAY(50,50,LAMBDA(r,c,r)))', A2: '{=1+1', A3: '=A1+1' }, { clock: () => (milliseconds += 50) })
  expect(show(calculator, 'A1 A2 A3')).toBe('#N/IMPL! 2 #N/IMPL!')
  const matrices = { A1: '{=SUM(MMULT(SEQUENCE(20000),SEQUENCE(1,20000)))', A2: '{=MDETERM(SEQUENCE(700,700))', A3: '{=MDETERM({1,2;3,4})' }
  expect(show(open(matrices), 'A1 A2 A3')).toBe('#N/IMPL! #N/IMPL! -2')
})

// Whatever order things are changed in, the results are those of the same cells calculated from nothing.
test('after any change all results are those of a fresh calculation', () => {
  let seed = 7
  const below = (limit: number): number => (seed = (seed * 48_271) % 0x7fff_ffff) % limit
  const any = (): string => `${'ABCD'[below(4)]}${1 + below(8)}`
  const contents: (() => Scalar)[] = [
    () => below(9),
    () => null,
    () => `{=${any()}+${any()}`,
    () => `{=SUM(${any()}:${any()})`,
    () => `{=IF(${any()}>3,${any()},COUNTIF(A:A,${any()}))`,
    () => `{=VLOOKUP(${below(9)},A1:B8,2,FALSE)`,
    () => `=SEQUENCE(${1 + below(3)},${1 + below(2)},${any()})`,
    () => `=${any()}#`,
    () => `{=SUM(OFFSET(${any()},${below(3)},0,2,1))`,
    () => `{=SUM(A$1:A$${40 + below(20)})`,
    () => `{=COUNTIFS(A$1:A$50,${below(9)},B$1:B$50,"<>"&${any()})`,
    () => `{=SUMIF(B$1:B$${40 + below(20)},${below(9)},C$1)`,
  ]
  const addresses = ['A', 'B', 'C', 'D'].flatMap(column => Array.from({ length: 12 }, (_, row) => `${column}${row + 1}`)).join(' ')
  for (let round = 0; round < 60; round++) {
    // What is known of long columns is kept.
    const cells: Record<string, Scalar> = { A60: 1, B60: 2, C60: 3 }
    const calculator = open(cells)
    for (let step = 0; step < 25; step++) {
      const change = { [any()]: contents[below(contents.length)]!() }
      Object.assign(cells, change)
      put(calculator, change)
      const [shown, fresh] = [calculator, open(cells)].map(one => show(one, addresses)) as [string, string]
      // Who is asked first in a circle decides about the rest of it.
      if (/#(?:CIRC|SPILL)!/.test(shown + fresh)) continue
      expect(shown, JSON.stringify(cells)).toBe(fresh)
    }
  }
})

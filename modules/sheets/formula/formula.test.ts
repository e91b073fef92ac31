/*
 * Checks how formulas and typed entries are read, completed, coloured, formatted and translated.
 * Most tests walk through a table of inputs with the expected results and give the input as the
 * message, so that a failure tells which row broke. Positions are indexes into the text, counted
 * from 0 with the equals sign included. Number and date rules are passed in as values, but the
 * language of function names is state that setUiLang changes for whatever runs next. Tests that
 * depend on it therefore set it first, and some keep the earlier one to put it back.
 */
import { getUiLang, setUiLang } from '../../../common'
import { expect, test } from 'vitest'
import { valueWriting } from '../../../main/xlsx/number-format'
import { formatAfterEntry, readTyped } from '../entry/typed-value'
import { addressIn, wholeAddress } from './links'
import { shownFormula, typedFormula } from '../features/operands'
import { argumentNames } from './argument-names'
import { localNames } from './local-names'
import { wordsOfFunction } from './function-words'
import { argumentsOf, functionsBeginningWith } from './functions'
import { namedCells, transposedFormula, withNextMarks } from './references'
import { englishFunction, englishWriting, localFunctionsBeginningWith, localWriting, placeAsWritten } from './local-writing'
import { withEqualsSign } from '../entry/signed-formula'
import { resultFormat } from './result-format'
import { callAt, faultOf, finished, takesReference, wordBefore } from './tokens'

/**
 * Shared by the tests below. Where a case needs another year or date order, it spreads these rules
 * into a new object, so the shared ones stay as they are.
 */
const english = valueWriting('en', 'm/d/yyyy')
const german = valueWriting('de', 'dd.mm.yyyy')

/** "|" marks the caret. */
const atCaret = <T>(marked: string, read: (text: string, caret: number) => T): T => read(marked.replace('|', ''), marked.indexOf('|'))

test('a reference can be pointed at wherever a value is wanted', () => {
  // After an opening bracket, a comma, an operator or the colon of a range, a value is still due.
  // In "=SUM(|A1)" one already follows the caret, in '="a|' the caret is inside a text, and
  // "text|" is no formula at all.
  for (const [text, isTaken] of [
    ['=|', true],
    ['=SUM(|', true],
    ['=SUM(A1, |)', true],
    ['=A1+|', true],
    ['=A1|', false],
    ['=SUM(|A1)', false],
    ['="a|', false],
    ['text|', false],
    ['=A1:|', true],
  ] as const)
    expect(atCaret(text, takesReference), text).toBe(isTaken)
})

// Arguments count from 0, so the caret after two commas of SUMIFS is in argument 2. Commas inside
// an inner call that is closed, a quoted text or braces do not count for the outer call:
// "=IF(SUM(1,2)>3,|" is in argument 1 of IF, not 2. Once the call is closed, there is none to
// find.
test('the innermost call and its argument are found, and the beginning of a name', () => {
  for (const [text, call] of [
    ['=SUMIFS(A1, B1, |', ['SUMIFS', 2]],
    ['=IF(SUM(1,2)>3,|', ['IF', 1]],
    ['=IF(SUM(1,|', ['SUM', 1]],
    ['=IF("a,(",|', ['IF', 1]],
    ['=IF({1,2}, |', ['IF', 1]],
    ['=SUM(A1)|', undefined],
  ] as const) {
    // When no call is found, undefined passes through the && and is compared as it is; otherwise
    // the name and the argument are compared as a pair.
    const found = atCaret(text, callAt)
    expect(found && [found.name, found.argument], text).toEqual(call)
  }
  // The index is that of the first letter of the word: "=", "1" and "+" take 0 to 2, so VLO begins
  // at 3. A cell address counts as a word too, but letters inside an open text do not.
  expect(atCaret('=1+VLO|', wordBefore)).toEqual({ from: 3, word: 'VLO' })
  expect(atCaret('=A1|', wordBefore)).toEqual({ from: 1, word: 'A1' })
  expect(atCaret('="VLO|', wordBefore)).toBeUndefined()
})

test('faults are told with their place, and brackets that can be closed are', () => {
  // The number is where the fault shows. What is missing at the end is told at the length of the
  // text: "=1+" gives 3 and "=SUM(1,2" gives 8. Too few or too many arguments are told at the
  // closing bracket, so "=IF(A1)" gives 6. An empty argument between commas is no fault, nor is a
  // function that is not known, such as OWN.
  for (const [text, fault] of [
    ['=SUM(A1:B2)*-2%', undefined],
    ['=IF(A1,,"x")&Data!$B$2', undefined],
    ["='My sheet'!A1+Sales[Total]*{1,2;3,4}", undefined],
    ['=A1:A5 A3:B3', undefined],
    ['=NOW()', undefined],
    ['=1+', ['value-missing', 3]],
    ['=*2', ['value-missing', 1]],
    ['=SUM(1,2', ['bracket-open', 8]],
    ['=SUM(1))', ['bracket-extra', 7]],
    ['="a', ['text-open', 1]],
    ['=2 3', ['operator-missing', 3]],
    ['=(1+)', ['value-missing', 4]],
    ['=SUM(())', ['value-missing', 6]],
    ['=SUM((A1,))', ['value-missing', 9]],
    ['=SUM((A1,B1),,{-1,"a";TRUE,#N/A})', undefined],
    ['=SUM({1,A1})', ['unknown', 8]],
    ['=IF(A1)', ['arguments-few', 6]],
    ['=PI(1)', ['arguments-many', 5]],
    ['=LET(a, 1, a)+SUM(1,2,3)+TODAY()+OWN()', undefined],
  ] as const) {
    // Faults are compared as a pair of kind and place, and a formula without one stays undefined.
    const found = faultOf(text)
    expect(found && [found.fault, found.at], text).toEqual(fault)
  }
  // Brackets are closed from the inside out: first the brace, then the bracket of SUM. The blank
  // at the end is dropped, and the pair around 1+2 is closed already.
  expect(finished('=SUM((1+2)*{1,2 ')).toBe('=SUM((1+2)*{1,2})')
  // The name of a sheet, or of a column, that has no end takes every bracket.
  for (const open of ["=SUM('007", '=SUM(Fees[Amount']) expect(faultOf(finished(open))?.fault).toBe('bracket-open')
})

test('named cells have colours, and F4 goes round their marks', () => {
  // The same cells appear twice, once in small letters, and the formula mixes a range, a quoted
  // sheet name and a whole column.
  const text = "=SUM(B2:C5)+'My sheet'!$A$1*b2:c5+D:D"
  const cells = namedCells(text)
  // Cutting the text at from and to checks the places as well as the colours. B2:C5 and b2:c5
  // share colour 0 because they are the same cells; the others take the next numbers in the order
  // in which they appear.
  expect(cells.map(({ from, to, color }) => [text.slice(from, to), color])).toEqual([
    ['B2:C5', 0],
    ["'My sheet'!$A$1", 1],
    ['b2:c5', 0],
    ['D:D', 2],
  ])
  // Each reference is turned by one step from the same text, so the results do not build on each
  // other. Without marks, both column and row get them; $A$1 goes on to A$1. D:D has no row to
  // mark. The sheet name stays, and b2:c5 comes back in capitals.
  expect(cells.map(one => withNextMarks(text, one))).toEqual(['$B$2:$C$5', "'My sheet'!A$1", '$B$2:$C$5', '$D:$D'])
})

test('typed values are read in the writing of the language', () => {
  // Each row gives the text, the rules, the expected value and the number format that comes with
  // it, undefined when the entry brings none. Dates are day numbers, so 45000 is 15 March 2023,
  // and times are parts of a day: 12:30 is 12.5/24, or 0.5208. A day that does not exist, such as
  // 31.02.2023, stays a text. So does a number of 17 digits, which a floating-point number could
  // not hold exactly. "15 Mar" takes its missing year from the rules.
  for (const [text, rules, value, numberFormat] of [
    ['1,234.5', english, 1234.5, '#,##0.00'],
    ['1.234,5', german, 1234.5, '#,##0.00'],
    ['1.5', german, '1.5', undefined],
    ['0,1', german, 0.1, undefined],
    ['12.5%', english, 0.125, '0.00%'],
    ['€ 5', english, 5, '"€"#,##0'],
    ['5,50 €', german, 5.5, '#,##0.00 "€"'],
    ['(3)', english, -3, undefined],
    ['$ (1,250.50)', english, -1250.5, '"$"#,##0.00'],
    ['(1.250,50) €', german, -1250.5, '#,##0.00 "€"'],
    ['(a) €', german, '(a) €', undefined],
    ['1e3', english, 1000, undefined],
    // Spaces part thousands too, but a telephone number stays one.
    ['45 000,5', german, 45000.5, '#,##0.00'],
    ['45 000 €', english, 45000, '#,##0 "€"'],
    ['912 345 678', german, '912 345 678', undefined],
    ['12345678901234567', english, '12345678901234567', undefined],
    ['3/15/2023', english, 45000, 'm/d/yyyy'],
    ['15.03.2023', german, 45000, 'dd.mm.yyyy'],
    ['2023-03-15', german, 45000, 'dd.mm.yyyy'],
    ['15 Mar 2023', german, 45000, 'dd.mm.yyyy'],
    ['March 15, 2023', english, 45000, 'm/d/yyyy'],
    ['5 Feb 2023', english, 44962, 'm/d/yyyy'],
    ['2023-2-5', german, 44962, 'dd.mm.yyyy'],
    ['5-2-3', english, '5-2-3', undefined],
    ['15 Mar', { ...english, year: 2023 }, 45000, 'd-mmm'],
    ['15 Box 2023', english, '15 Box 2023', undefined],
    ['31.02.2023', german, '31.02.2023', undefined],
    ['1/1/1900', english, 1, 'm/d/yyyy'],
    ['3/15/2023', { ...english, dateOrder: 'ymd', shortDate: 'yyyy/m/d' }, 45000, 'yyyy/m/d'],
    ['12:30', english, 0.5208333333333334, 'h:mm'],
    ['3/15/2023 12:00', english, 45000.5, 'm/d/yyyy h:mm'],
    ['true', english, true, undefined],
    ['#n/a', english, '#N/A', undefined],
    ["'007", english, '007', undefined],
    ['007', english, 7, undefined],
    ['24-1107', english, '24-1107', undefined],
    ['', english, null, undefined],
  ] as const) {
    // Only value and format are looked at in this loop; the formula that an entry may carry is
    // checked after it.
    const typed = readTyped(text, rules)
    expect([typed.value, typed.numberFormat], text).toEqual([value, numberFormat])
  }
  // A formula is kept without its equals sign, and the value stays null.
  expect(readTyped('=A1+1', english)).toEqual({ value: null, formula: 'A1+1' })
  // In a cell for texts.
  for (const text of ['007', '05/03/2025', '12%', 'TRUE', ' 1 ']) expect(readTyped(text, english, '@')).toEqual({ value: text })
  // The apostrophe that marks a text is dropped in a text cell too, and does not become part of
  // the value.
  expect(readTyped("'007", english, '@')).toEqual({ value: '007' })
  // In a percent cell a bare 7.25 means 7.25%, so it becomes 0.0725, and 1 becomes 0.01. A bare
  // 0.0725 is taken as the share itself and is not divided again, and neither is an entry that has
  // its own percent sign.
  const inPercentCell = ['7.25', '5', '-3', '1', '0.0725', '7.25%', 'x'].map(text => readTyped(text, english, '0.00%').value)
  expect(inPercentCell).toEqual([0.0725, 0.05, -0.03, 0.01, 0.0725, 0.0725, 'x'])
  // A quoted percent sign in a format is mere text and does not scale what is shown, so 7 stays 7.
  expect(readTyped('7', english, '0" %"').value).toBe(7)
  // This makes 9,002 characters. A formula of that length is not taken as one: the whole text,
  // equals sign included, becomes the value and no formula is returned.
  const tooLong = `=${'A1+'.repeat(3_000)}1`
  expect(readTyped(tooLong, english)).toEqual({ value: tooLong })
})

// Undefined means that the cell keeps its format. 7.5% in a cell of 0% would show without its
// decimal, so the format becomes 0.00%, while 0.0% already has one and stays. Only percent and
// currency formats without decimals are widened here: 175.50 leaves #,##0 alone. A cell without a
// format takes that of the entry.
test('a cell whose format an entry without decimals has made shows those of the next one', () => {
  for (const [text, code, format] of [
    ['7.5%', '0%', '0.00%'],
    ['7.5', '0%', '0.00%'],
    ['7', '0%', undefined],
    ['7.5%', '0.0%', undefined],
    ['175.50 €', '#,##0 "€"', '#,##0.00 "€"'],
    ['175.50', '#,##0 "€"', '#,##0.00 "€"'],
    ['175', '#,##0 "€"', undefined],
    ['175.50', '#,##0', undefined],
    ['175.50 €', '0', undefined],
    ['7.5%', undefined, '0.00%'],
  ] as const)
    expect(formatAfterEntry(readTyped(text, english, code), code), `${text} in ${code}`).toBe(format)
})

test('the result of a formula looks like what it is made of', () => {
  // Stands in for the formats of the cells. E1, Vat and Total are missing on purpose for the
  // lookup: it gives undefined for them, as for cells without a format.
  const formats: Record<string, string> = {
    A1: 'dd/mm/yyyy',
    B1: 'dd/mm/yyyy',
    C1: '#,##0 "€"',
    'Rates!D1': '0%',
    'Rates!D1:D2': '0%',
    Fee: '#,##0 "€"',
    Pages: '#,##0',
    Hours: '#,##0.00',
    'C1:C9': '#,##0 "€"',
    F1: 'h:mm',
    G1: 'h:mm',
    'H1:H9': 'h:mm AM/PM',
  }
  // Adding days to a date keeps its format, but two dates subtracted give a plain number of days.
  // Sums and multiples of times get [h]:mm, which counts on past 24 hours, while MAX returns one
  // of its times and keeps h:mm. Multiplying by 24 turns a time into a number of hours, so
  // F1*24*C1 is an amount of money. Money divided by money has no format. SUBTOTAL depends on its
  // first argument: 9 adds up and keeps the currency, 103 counts and does not.
  for (const [formula, format] of [
    ['A1+30', 'dd/mm/yyyy'],
    ['A1-B1', undefined],
    ['EDATE(A1, 2)-1', 'd-m-yyyy'],
    ['TODAY()-A1', undefined],
    ['NOW()+1', 'd-m-yyyy h:mm'],
    ['NOW()-TODAY()', undefined],
    ['TIME(9,30,0)', 'h:mm'],
    ['TIME(9,30,0)*24', undefined],
    ['G1-F1', 'h:mm'],
    ['(G1-F1)*24', undefined],
    ['F1*2', '[h]:mm'],
    ['SUM(F1,G1)', '[h]:mm'],
    ['SUBTOTAL(9,H1:H9)', '[h]:mm'],
    ['MAX(F1,G1)', 'h:mm'],
    ['F1*24*C1', '#,##0.00 "€"'],
    ['F1*E1', undefined],
    ['C1*Rates!D1*E1/365', '#,##0.00 "€"'],
    ['-PMT(Rates!D1/12, E1, C1)', '#,##0.00 "€"'],
    ['PMT(5%/12, 24, 1000)', undefined],
    ['AVERAGE(C1:C9)', '#,##0.00 "€"'],
    ['ROUND(SUM(C1:C9), 2)', '#,##0.00 "€"'],
    ['SUBTOTAL(9,C1:C9)', '#,##0.00 "€"'],
    ['SUM(Pages, C1)', '#,##0'],
    ['Pages+Hours', '#,##0.00'],
    ['AVERAGE(Rates!D1:D2)', '0.00%'],
    ['SUBTOTAL(103,C1:C9)', undefined],
    ['SUMIF(A1:A9, "x", C1:C9)-1', '#,##0.00 "€"'],
    ['SUMIF(C1:C9, ">5")', '#,##0.00 "€"'],
    ['SUMIFS(H1:H9, C1:C9, ">5")', '[h]:mm'],
    ['AVERAGEIF(A1:A9, MAX(1, 2), C1:C9)', '#,##0.00 "€"'],
    ['C1/C1', undefined],
    ['Rates!D1+1%', undefined],
    ['YEAR(A1)', undefined],
    ['C1>5', undefined],
    ['Total+C1', '#,##0 "€"'],
    ['Fee*2', '#,##0.00 "€"'],
    ['C1*Vat', '#,##0.00 "€"'],
    ['SUM(', undefined],
  ] as const)
    expect(
      resultFormat(formula, 'd-m-yyyy', reference => formats[reference]),
      formula,
    ).toBe(format)
})

test('formulas are taken and shown as people write them in Portuguese, and English ones are taken too', () => {
  // The language is shared state, so the one found here is kept and set again at the end of the
  // test.
  const before = getUiLang()
  setUiLang('pt')
  // The comma is ambiguous: with a Portuguese name "1,5" can be a decimal number, with an English
  // one it parts arguments. So "=SOMA({1;2},1,5,3)" gives 1.5 and 3, but "=SUM({1;2},1,5)" gives 1
  // and 5. Semicolons inside braces part rows and stay. Quoted texts and the sheet name in
  // "=Soma!A1" are not translated. SUBSTITUIR stands for two functions, told apart by the number
  // of arguments: three make SUBSTITUTE, four make REPLACE.
  for (const [typed, english] of [
    ['=raizq(2,25)', '=SQRT(2.25)'],
    ['=SOMA({1;2},1,5,3)', '=SUM({1;2},1.5,3)'],
    ['=SUM({1;2},1,5)', '=SUM({1;2},1,5)'],
    ['=SOMA(A1,2.5)', '=SUM(A1,2.5)'],
    ['=SOMA(A1:A3)', '=SUM(A1:A3)'],
    ['=se(B2>1,5;arred(B2*0,23;2);FALSO)', '=IF(B2>1.5,ROUND(B2*0.23,2),FALSE)'],
    ['=A1*1,5', '=A1*1.5'],
    ['=IF(A1>10,5,3)', '=IF(A1>10,5,3)'],
    ['=SUM({1,2;3,4})&"a;SOMA(1)"', '=SUM({1,2;3,4})&"a;SOMA(1)"'],
    ['=Soma!A1', '=Soma!A1'],
    ['=SOMA(Caso[[#cabeçalhos];[Dias]];Caso[#Totais])', '=SUM(Caso[[#Headers],[Dias]],Caso[#Totals])'],
    ['=SUBSTITUIR(A1;"a";"b")&SUBSTITUIR(A1;2;1;B1)', '=SUBSTITUTE(A1,"a","b")&REPLACE(A1,2,1,B1)'],
    ['=PRI.MAIÚSCULA(A1)&VP(0,1;2;3)', '=PROPER(A1)&PV(0.1,2,3)'],
    // As many in Portugal still write.
    ['=FRACÇÃOANO(A1;B1)*EXACTO(A1;B1)', '=YEARFRAC(A1,B1)*EXACT(A1,B1)'],
  ] as const)
    expect(englishWriting(typed, ',')).toBe(english)
  // What is shown must be readable again as the same formula. ABS has the same name in both
  // languages, so a decimal comma in "=ABS(A1*1,5)" could pass for one between arguments, and the
  // point stays. Arrays in braces and quoted texts also keep their points and commas.
  for (const [english, shown] of [
    ['=IF(B2>1.5,ROUND(B2*0.23,2),FALSE)', '=SE(B2>1,5;ARRED(B2*0,23;2);FALSO)'],
    ['=SQRT(2.25)+SUM({1.5,2;3,4})', '=RAIZQ(2,25)+SOMA({1.5,2;3,4})'],
    ['=ABS(A1*1.5)', '=ABS(A1*1.5)'],
    ['=SUM(Caso[[#All],[Dias]])', '=SOMA(Caso[[#Tudo];[Dias]])'],
    ['=(A1+B1)*1.5&"a,1.5"', '=(A1+B1)*1,5&"a,1.5"'],
  ] as const) {
    expect(localWriting(english, ',')).toBe(shown)
    // The way back from the shown text has to give exactly the formula that it came from.
    expect(englishWriting(shown, ',')).toBe(english)
  }
  // Faults are found in the English text but marked in what was typed. Index 11, just after
  // "=SUM(1.5,2)", becomes 12, just after "=SOMA(1,5;2)", where the extra bracket stands: the
  // longer name moves it by one.
  expect(placeAsWritten('=SOMA(1,5;2))', ',', '=SUM(1.5,2)'.length)).toBe('=SOMA(1,5;2)'.length)
  // The German rules bring only the decimal comma here; the names E and HOJE come from the
  // language set above. Neither the text taken nor the formula returned has an equals sign, while
  // shownFormula adds one.
  expect(typedFormula('E(A4>1,5;B4<HOJE())', german)).toBe('AND(A4>1.5,B4<TODAY())')
  expect(typedFormula('SEERRO(SOMASE(A1:A9;">1");DATADIF(A1;A2;"Y"))', german)).toBe('IFERROR(SUMIF(A1:A9,">1"),DATEDIF(A1,A2,"Y"))')
  expect(shownFormula('AND(A4>1.5,B4<TODAY())', german)).toBe('=E(A4>1,5;B4<HOJE())')
  const portuguese = valueWriting('pt', 'dd/mm/yyyy')
  // The words for false and for an error are read in Portuguese in any capitals, but the error is
  // stored as #N/A, as in English.
  expect(['Falso', '#n/d', '15-mar-2023'].map(typed => readTyped(typed, portuguese).value)).toEqual([false, '#N/A', 45000])
  // The beginning may be typed in small letters, and the names come in alphabetical order.
  expect(localFunctionsBeginningWith('som')).toEqual(['SOMA', 'SOMA.SE', 'SOMA.SE.S', 'SOMARPRODUTO', 'SOMARQUAD'])
  // Square brackets mark arguments that may be left out, and the last sign of SUM tells that more
  // of them may follow.
  expect([...argumentNames('SUMIF')!, ...argumentNames('SUM')!].join('; ')).toBe('intervalo; critérios; [intervalo_soma]; núm1; [núm2]; …')
  // An empty beginning lists all local names. Each must lead back to an English function whose
  // arguments are known; comparing the names that fail with an empty list makes a failure show
  // them.
  expect(localFunctionsBeginningWith('').filter(name => !argumentsOf(englishFunction(name)))).toEqual([])
  // A set drops duplicates, so the lengths differ as soon as two arguments of one function share a
  // name.
  for (const name of functionsBeginningWith('')) expect(argumentNames(name), name).toHaveLength(new Set(argumentNames(name)).size)
  setUiLang('en')
  expect(argumentNames('SUMIF')).toEqual(argumentsOf('SUMIF'))
  // With English set, SOMA is an unknown name and stays, and no local names are offered; the
  // semicolon still becomes a comma.
  expect([englishWriting('=SOMA(A1;2)', '.'), localFunctionsBeginningWith('som')]).toEqual(['=SOMA(A1,2)', []])
  // Known functions and cell references get capitals. The unknown function own, the name rate1x,
  // the quoted text and the reference with a sheet name stay as typed.
  expect(englishWriting('=sum(a1:$b$2)&own(rate1x)&"sum(a1)"&fees!a1', '.')).toBe('=SUM(A1:$B$2)&own(rate1x)&"sum(a1)"&fees!a1')
  setUiLang(before)
})

test('every function that has a name of its own in a language is read and written by it', () => {
  // One formula for each language, with nested calls, a decimal comma and semicolons; the Spanish
  // and French ones also have function names with dots, which must be read as one name.
  for (const [language, typed, english] of [
    [
      'de',
      '=WENN(SUMMEWENN(A1:A9;"x";B1:B9)>1,5;WAHR;SVERWEIS(A1;Akten[#Alle];2;FALSCH))',
      '=IF(SUMIF(A1:A9,"x",B1:B9)>1.5,TRUE,VLOOKUP(A1,Akten[#All],2,FALSE))',
    ],
    ['es', '=SI(Y(A1>1,5;NO(B1));FECHA.MES(HOY();1);0)', '=IF(AND(A1>1.5,NOT(B1)),EDATE(TODAY(),1),0)'],
    ['fr', '=SI(OU(A1>1,5;B1);SERIE.JOUR.OUVRE(AUJOURDHUI();10);0)', '=IF(OR(A1>1.5,B1),WORKDAY(TODAY(),10),0)'],
  ] as const) {
    setUiLang(language)
    expect(englishWriting(typed, ',')).toBe(english)
    // The same pair is checked both ways, so a name that is read but written differently fails
    // here.
    expect(localWriting(english, ',')).toBe(typed)
  }
  // Goes through the whole list of names for each language, so a pair added there is checked
  // without a new case here.
  for (const language of ['pt', 'de', 'es', 'fr'] as const) {
    setUiLang(language)
    for (const [english, local] of localNames()!.functions) {
      expect(argumentsOf(english), english).toBeDefined()
      // The single argument needs no separator, so this checks the name alone. The English name
      // stands on both sides to tell in a failure which pair broke.
      expect([english, englishWriting(`=${local}(1)`, ',')], language).toEqual([english, `=${english}(1)`])
    }
  }
  setUiLang('en')
})

// The answer is the first argument as written, not its value: a quoted address keeps its quotes,
// and a call stays a call. Commas and brackets inside quotes do not end the argument, blanks after
// it are dropped, and the name counts in any capitals. A HYPERLINK that stands inside a quoted
// text is no call.
test('a HYPERLINK tells where it leads, also inside of other functions', () => {
  for (const [formula, address] of [
    ['HYPERLINK("https://a.example/?a=(1,2)","Go")', '"https://a.example/?a=(1,2)"'],
    ['IF(A1="","",Hyperlink(CONCAT("#",B1, "!A1") ,"Go"))', 'CONCAT("#",B1, "!A1")'],
    ['HYPERLINK(A1)', 'A1'],
    ['"HYPERLINK(A1)"', undefined],
  ] as const)
    expect(addressIn(formula), formula).toBe(address)
})

test('a formula may begin with a sign, but not all that does is one', () => {
  const rules = valueWriting('pt', 'dd/mm/yyyy')
  // Numbers, telephone numbers, names and list items that begin with a sign come back unchanged.
  // "+351-912-345-678" could be read as a subtraction and still stays a text, whereas "+120+35,5"
  // below is taken as a sum.
  const texts = ['+5', '-', '- 5 dias', '-A conferir', '+351 912 345 678', '+351-912-345-678', '-Silva', '-12,5%']
  for (const text of texts) expect(withEqualsSign(text, rules), text).toBe(text)
  for (const text of ['+A1+5', '-B2', '+120+35,5', '-SUM(A1:A3)*2', '+(A1-A2)/2'])
    expect(withEqualsSign(text, rules), text).toBe(`=${text}`)
})

test('an address needs not say how it begins', () => {
  // An address that already has a beginning is left alone, and one with an @ gets mailto. A bare
  // "report.pdf" or "annexes.zip" is taken for the name of a file, but www in front makes the
  // latter an address. Network paths and plain words give undefined.
  for (const [written, address] of [
    ['example.com', 'https://example.com'],
    ['www.example.com/terms.pdf', 'https://www.example.com/terms.pdf'],
    ['clerk@court.example', 'mailto:clerk@court.example'],
    ['http://a.example', 'http://a.example'],
    ['report.pdf', undefined],
    ['annexes.zip', undefined],
    ['www.annexes.zip', 'https://www.annexes.zip'],
    ['\\\\server\\share\\report.example', undefined],
    ['Page 2', undefined],
  ] as const)
    expect(wholeAddress(written), written).toBe(address)
})

// Rows and columns count from 0, so the two places are C2 and E9. A2 lies two columns left of C2
// and so becomes the cell two rows above E9, E7. C3:D5 lies one to three rows below and up to one
// column to the right, which turns into F9:H10. Parts fixed by $ do not move, the sheet name
// stays, and "A1" in quotes is not a reference.
test('formulas of cells whose rows become columns name the same neighbours', () => {
  // From C2 to E9: what lay left of it lies above.
  for (const [formula, turned] of [
    ['A2*B2', 'E7*E8'],
    ['SUM(C3:D5)+Costs!C1&"A1"', 'SUM(F9:H10)+Costs!D9&"A1"'],
    ['$A$1+$A2+A:A', '$A$1+$A9+C:C'],
    ['C1', 'D9'],
  ] as const)
    expect(transposedFormula(formula, { row: 1, column: 2 }, { row: 8, column: 4 })).toBe(turned)
})

test('functions tell what they do in the language of the page', () => {
  const lang = getUiLang()
  // The comma sets the language first and then reads the words, so each call sees the language of
  // its own step.
  const words = (['en', 'pt', 'de'] as const).map(one => (setUiLang(one), wordsOfFunction('SUM')))
  // Put back before the checks, so that a failing one does not leave another language to the tests
  // that follow.
  setUiLang(lang)
  expect(words).toEqual(['Adds all numbers', 'Soma todos os números', 'Addiert alle Zahlen'])
  // A function for which the list has no line gives undefined, not an empty text.
  expect(wordsOfFunction('BESSELJ')).toBeUndefined()
})

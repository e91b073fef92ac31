/*
 * Runs applyCfRules on small worksheet texts and checks the text that it returns or the message
 * that it throws. Most of the set-up comes from short builders, whose default place is the single
 * cell B2. The stylesheet starts with one format at index 0, so the first different format that a
 * rule brings gets dxfId 1. Expected texts are spelled out to the attribute, which makes the order
 * of attributes and elements part of what is tested.
 */
import { expect, test } from 'vitest'
import { StylesheetEditor } from '../../package'
import { applyCfRules } from '.'

/**
 * The border is a part that the page cannot change, so it shows whether an old format is carried
 * over into a new one.
 */
const BORDERED = '<dxf><font><b/></font><border><left style="thin"/></border></dxf>'
/**
 * A function, so that each call gives a fresh editor. With a shared one, formats added by one case
 * would move the dxfId that the next expects.
 */
const styles = (): StylesheetEditor =>
  new StylesheetEditor(
    `<styleSheet><fonts><font/></fonts><fills><fill/></fills><cellXfs><xf/></cellXfs><dxfs>${BORDERED}</dxfs></styleSheet>`,
  )
const sheet = (after: string): string => `<worksheet><sheetData/>${after}</worksheet>`
const section = (cells: string, ...rules: string[]): string =>
  `<conditionalFormatting sqref="${cells}">${rules.join('')}</conditionalFormatting>`
/**
 * Rows and columns count from 0: area(1) is B2, and area(1, 4) is B2:B5.
 */
const area = (startRow: number, endRow = startRow) => ({ startRow, startColumn: 1, endRow, endColumn: 1 })
const pageRule = (rule: Record<string, unknown>, ranges = [area(1)], stopIfTrue = false) => ({ ranges, rule, stopIfTrue })
const highlight = (subType: string, rest: Record<string, unknown> = {}) => ({ type: 'highlightCell', subType, ...rest })
const threshold = (type: string, value?: unknown) => ({ type, value })
/**
 * The ids are given from the lowest threshold up, and the reversal puts them in the page's order,
 * highest first. The thresholds share the value 5.
 */
const icons = (iconType: string, ids: readonly number[], rest = {}) =>
  ids.map(iconId => ({ iconType, iconId: String(iconId), value: threshold('num', 5), ...rest })).toReversed()

test('every kind of rule is written as the file format has it', () => {
  // Each entry holds the page's rule, the expected attributes without the priority, and the
  // content: either a list of formulas or the finished XML.
  for (const [rule, attributes, content] of [
    [highlight('number', { operator: 'between', value: [1, 2.5] }), 'type="cellIs" dxfId="1" operator="between"', ['1', '2.5']],
    [
      highlight('text', { operator: 'containsText', value: 'a "b"' }),
      'type="containsText" dxfId="1" operator="containsText" text="a &quot;b&quot;"',
      ['NOT(ISERROR(SEARCH("a ""b""",B2)))'],
    ],
    [highlight('text', { operator: 'notContainsBlanks' }), 'type="notContainsBlanks" dxfId="1"', ['LEN(TRIM(B2))&gt;0']],
    [highlight('number', { operator: 'lessThan', value: ['=$G$5'] }), 'type="cellIs" dxfId="1" operator="lessThan"', ['$G$5']],
    [highlight('rank', { value: 3, isBottom: true, isPercent: false }), 'type="top10" dxfId="1" bottom="1" rank="3"', []],
    [highlight('average', { operator: 'lessThanOrEqual' }), 'type="aboveAverage" dxfId="1" aboveAverage="0" equalAverage="1"', []],
    [highlight('formula', { value: '=IFS(B2>1,TRUE)' }), 'type="expression" dxfId="1"', ['_xlfn.IFS(B2&gt;1,TRUE)']],
    [
      {
        type: 'colorScale',
        config: [
          { index: 1, color: 'rgb(300, 0, 10)', value: threshold('max') },
          { index: 0, value: threshold('percentile', '5') },
        ],
      },
      'type="colorScale"',
      '<colorScale><cfvo type="percentile" val="5"/><cfvo type="max"/><color rgb="FFFFFFFF"/><color rgb="FFFF000A"/></colorScale>',
    ],
    [
      { type: 'dataBar', isShowValue: false, config: { min: threshold('min'), max: threshold('formula', '$A$1') } },
      'type="dataBar"',
      '<dataBar showValue="0"><cfvo type="min"/><cfvo type="formula" val="$A$1"/><color rgb="FF638EC6"/></dataBar>',
    ],
    [
      { type: 'iconSet', config: icons('3Arrows', [0, 1, 2]) },
      'type="iconSet"',
      '<iconSet iconSet="3Arrows" reverse="1"><cfvo type="percent" val="0"/><cfvo type="num" val="5"/><cfvo type="num" val="5"/></iconSet>',
    ],
    [
      { type: 'iconSet', config: icons('5Rating', [0, 1, 2, 3, 4], { operator: 'greaterThan' }) },
      'type="iconSet"',
      `<iconSet iconSet="5Rating"><cfvo type="percent" val="0"/>${'<cfvo type="num" val="5" gte="0"/>'.repeat(4)}</iconSet>`,
    ],
  ] as const) {
    const inner = typeof content === 'string' ? content : content.map(text => `<formula>${text}</formula>`).join('')
    // Puts priority="1" where applyCfRules writes it, after the type and the dxfId if there is
    // one, so that the table need not repeat it.
    const tag = `<cfRule ${attributes.replace(/(type="\w+"(?: dxfId="1")?)/, '$1 priority="1"')}`
    // A rule without content, such as top10, is expected as a self-closing tag.
    expect(applyCfRules(sheet(''), [pageRule(rule)], styles())).toBe(sheet(section('B2', inner ? `${tag}>${inner}</cfRule>` : `${tag}/>`)))
  }
})

test('the rules of the page replace those of the sheet, in their order', () => {
  // Has a pageMargins of its own inside a custom view. The rules must go before the one that is a
  // direct child of the worksheet, not before this one.
  const views = '<customSheetViews><customSheetView><pageMargins/></customSheetView></customSheetViews>'
  const rules = [pageRule(highlight('duplicateValues'), [area(1, 4), area(8)], true), pageRule(highlight('uniqueValues'))]
  const written =
    section('B2:B5 B9', '<cfRule type="duplicateValues" dxfId="1" priority="1" stopIfTrue="1"/>') +
    section('B2', '<cfRule type="uniqueValues" dxfId="1" priority="2"/>')
  const old = section('A1', '<cfRule type="duplicateValues" priority="9"/>')
  // The result must be the same whether the sheet had two sections of rules or none.
  for (const before of [old + old, '']) {
    expect(applyCfRules(sheet(`${views}${before}<pageMargins/>`), rules, styles())).toBe(sheet(`${views}${written}<pageMargins/>`))
  }
  // An empty list removes the old section altogether and leaves no empty element behind.
  expect(applyCfRules(sheet(`${old}<pageMargins/>`), [], styles())).toBe(sheet('<pageMargins/>'))
})

test('a rule that the page did not change keeps what only the file says', () => {
  const rule = (priority: number, rest = ''): string =>
    `<cfRule type="timePeriod" dxfId="0" priority="${priority}" timePeriod="today"${rest}><formula>FLOOR(B2,1)=TODAY()</formula></cfRule>`
  // Two rules share priority 7, so only their cells, B2 and B3, tell them apart.
  const before = sheet(section('B2', rule(7, ' stopIfTrue="1"')) + section('B3', rule(7)) + section('B4', rule(8)))
  const stored = (priority: number, row: number, stopIfTrue = false) => pageRule({ type: 'stored', priority }, [area(row)], stopIfTrue)
  // The page's order decides the new ranks: the rule of B4 gets 1, that of B3 gets 2 and that of
  // B2 gets 3. stopIfTrue follows the page too: B4 gains it and B2 loses it, while timePeriod and
  // the formula stay as the file had them.
  expect(applyCfRules(before, [stored(8, 3, true), stored(7, 2), stored(7, 1)], styles())).toBe(
    sheet(section('B4', rule(1, ' stopIfTrue="1"')) + section('B3', rule(2)) + section('B2', rule(3))),
  )
  expect(() => applyCfRules(before, [stored(9, 1)], styles())).toThrow('it names cells that were removed')
})

test('a highlight keeps the borders that the page cannot change', () => {
  // Shared by all changes of this test, so formats add up: index 0 is there from the start, 1 and
  // 2 are added on the way.
  const stylesheet = styles()
  const rule = (dxfId: number, operator: string): string =>
    section('B2', `<cfRule type="cellIs" dxfId="${dxfId}" priority="1" operator="${operator}"><formula>5</formula></cfRule>`)
  const change = (style: unknown, operator = 'equal'): string =>
    applyCfRules(sheet(rule(0, 'equal')), [pageRule(highlight('number', { operator, value: 5, style }))], stylesheet)
  // Bold over the old format gives exactly the old format again, so its index 0 is reused and the
  // sheet does not change.
  expect(change({ bl: 1 })).toBe(sheet(rule(0, 'equal')))
  // The rule still counts as the same one although its looks differ, so the new format is built on
  // the old and keeps the border.
  expect(change({ it: 1, cl: { rgb: '#ff0000' }, bg: { rgb: 'FFFF00' } })).toBe(sheet(rule(1, 'equal')))
  // Another operator makes it a new rule with no old format to build on, hence the empty format at
  // index 2.
  expect(change({}, 'lessThan')).toBe(sheet(rule(2, 'lessThan')))
  // So does the rule of copied cells.
  expect(change({ bl: 1, from: 0 }, 'lessThan')).toBe(sheet(rule(0, 'lessThan')))
  expect(stylesheet.serialize()).toContain(
    `${BORDERED}<dxf><font><i/><color rgb="FFFF0000"/></font><fill><patternFill><bgColor rgb="FFFFFF00"/></patternFill></fill>` +
      '<border><left style="thin"/></border></dxf><dxf></dxf>',
  )
})

test('a data bar with half of its looks in an extension stays as it is, or the change is refused', () => {
  const link = '<extLst><ext><x14:id>{1}</x14:id></ext></extLst>'
  // Says things that the page's data bar does not, such as minLength and a value for the minimum.
  // It must be recognised all the same, or every save would look like a change of it.
  const bar = `<cfRule priority="1" type="dataBar"><dataBar minLength="10"><cfvo type="min" val="0"/><cfvo type="max"/><color rgb="FF638EC6"/></dataBar>${link}</cfRule>`
  // The rule in the extension holds priority 2, which the rules of the sheet must then skip.
  const extension =
    '<extLst><ext><x14:conditionalFormatting><x14:cfRule type="dataBar" id="{1}" priority="2"/></x14:conditionalFormatting></ext></extLst>'
  const before = sheet(section('B2', '<cfRule type="uniqueValues" priority="5"/>', bar) + extension)
  const dataBar = (positiveColor: string) =>
    pageRule({ type: 'dataBar', config: { min: threshold('min'), max: threshold('max'), positiveColor } })
  const unique = pageRule(highlight('uniqueValues'))
  // The unique rule takes rank 1 and the bar rank 3, since 2 is taken. The bar stays in its old
  // section, and the plain rule is written anew behind it.
  expect(applyCfRules(before, [unique, dataBar('#638EC6')], styles())).toBe(
    sheet(
      section('B2', bar.replace('priority="1"', 'priority="3"')) +
        section('B2', '<cfRule type="uniqueValues" dxfId="1" priority="1"/>') +
        extension,
    ),
  )
  // Its rank is that of its place in the list, and it may end the list.
  const stored = (priority: number, stopIfTrue = false, place = area(1)) => pageRule({ type: 'stored', priority }, [place], stopIfTrue)
  expect(applyCfRules(before, [stored(1, true), unique], styles())).toContain('<cfRule priority="1" type="dataBar" stopIfTrue="1">')
  expect(applyCfRules(before, [unique, stored(1)], styles())).toContain('<cfRule priority="3" type="dataBar">')
  // The bar cannot move to B5, because its other half in the extension would stay with the old
  // cells.
  expect(() => applyCfRules(before, [unique, stored(1, false, area(4))], styles())).toThrow('This range has a data-bar')
  // Leaving the bar out and giving it another colour are refused alike: either way no rule of the
  // page matches it any more.
  for (const rules of [[unique], [dataBar('#000000')]]) {
    expect(() => applyCfRules(before, rules, styles())).toThrow('This range has a data-bar extension format (x14)')
  }
})

test('rules that the file format has no place for are refused', () => {
  // The icon order 0, 2, 1 runs neither up nor down, and "red" is neither a hex colour nor an
  // rgb() one.
  for (const [rule, message] of [
    [highlight('timePeriod'), 'Date-occurring rules cannot be saved yet.'],
    [highlight('number', { operator: 'equal', value: 'x' }), 'A number rule needs finite values.'],
    [{ type: 'iconSet', config: icons('3Arrows', [0, 2, 1]) }, 'Custom icon orderings'],
    [{ type: 'iconSet', config: icons('3Stars', [0, 1, 2]) }, 'The "3Stars" icon set cannot be saved to xlsx.'],
    [
      { type: 'dataBar', config: { min: threshold('min'), max: threshold('max'), positiveColor: 'red' } },
      'The data bar color "red" cannot be saved.',
    ],
  ] as const) {
    expect(() => applyCfRules(sheet(''), [pageRule(rule)], styles())).toThrow(message)
  }
})

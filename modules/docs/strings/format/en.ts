export const EN = {
  format: 'Format',
  selection: 'Selection',
  styles: 'Styles',
  document: 'Document',
  page: 'Page',

  capitals: 'Capitals',
  capitalsNone: 'As typed',
  capitalsAll: 'All capitals',
  capitalsSmall: 'Small capitals',
  letterSpacing: 'Letter spacing',

  lineAtLeast: 'At least',
  lineExactly: 'Exactly',
  lineHeight: 'Line height',
  keepNext: 'Keep with next paragraph',
  keepLines: 'Keep lines together',
  pageBreakBefore: 'Begin on a new page',

  newStyle: 'New style from selection',
  styleName: 'Name',
  makeStyle: 'Make style',
  paragraphCount: '{count} paragraphs',
  oneParagraph: '1 paragraph',

  numbering: 'Numbering',
  numberFormat: 'Number',
  startAt: 'Start at',
  numberAt: 'Number at',
  textAt: 'Text at',
  startAgain: 'Start again here',
}

export type FormatStrings = Record<keyof typeof EN, string>

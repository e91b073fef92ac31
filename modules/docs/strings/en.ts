export const EN = {
  untitled: 'Document',

  pageOf: 'Page {page} of {pages}',
  pagesSoFar: 'Page {page}',
  printing: 'Preparing the pages…',

  style: 'Style',
  normalText: 'Normal text',
  clauses: 'Numbered clauses (1, 1.1, 1.1.1)',
  indentMore: 'Increase indent',
  indentLess: 'Decrease indent',
  rightToLeft: 'Right-to-left paragraph',

  tableSize: 'Table with {columns} columns and {rows} rows',
  rowAbove: 'Insert row above',
  rowBelow: 'Insert row below',
  columnLeft: 'Insert column before',
  columnRight: 'Insert column after',
  deleteRow: 'Delete row',
  deleteColumn: 'Delete column',
  deleteTable: 'Delete table',
  mergeCells: 'Merge cells',
  splitCell: 'Split cell',
  headerRow: 'Repeat first row on every page',
  cellColour: 'Cell colour',

  linkAddress: 'Address',
  linkHint: 'A web address or an e-mail address',
  removeLink: 'Remove link',
  linkRefused: 'This is not a web address or an e-mail address.',

  indentStart: 'Indent before text',
  indentEnd: 'Indent after text',
  firstLine: 'First line',
  spaceBefore: 'Space above',
  spaceAfter: 'Space below',

  paperSize: 'Paper size',
  orientation: 'Orientation',
  portrait: 'Portrait',
  landscape: 'Landscape',
  marginTop: 'Top margin',
  marginBottom: 'Bottom margin',
  marginLeft: 'Left margin',
  marginRight: 'Right margin',

  words: 'Words',
  characters: 'Characters',
  charactersNoSpaces: 'Characters without spaces',
  paragraphs: 'Paragraphs',
  pages: 'Pages',

  author: 'Author',
  readOnly: 'This document is protected: it can be read, not changed.',
  reply: 'Reply',
  deleteComment: 'Delete comment',
  acceptAll: 'Accept all changes',
  rejectAll: 'Reject all changes',
  trackChanges: 'Track changes',

  linkedPicture: 'Linked picture',
  object: 'Object',
}

export type DocsStrings = Record<keyof typeof EN, string>

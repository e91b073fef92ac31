export const EN = {
  pages: 'Pages',
  outline: 'Outline',
  noOutline: 'This document has no outline.',
  page: 'Page {number}',
  pageOf: 'Page {number} of {total}',
  goToPage: 'Go to page',
  back: 'Back',
  zoomIn: 'Zoom in',
  zoomOut: 'Zoom out',
  actualSize: '100%',
  pageWidth: 'Page width',
  wholePage: 'Whole page',
  twoPages: 'Two pages',
  turnView: 'Turn the view',
  selectAll: 'Select all',
  print: 'Print',
  printFailed: 'The document could not be printed: {error}',
  shortcuts: 'Keyboard shortcuts',
  wrongPassword: 'This password does not open the document.',
}

export type PdfStrings = Record<keyof typeof EN, string>

export const EN = {
  format: 'Format',
  selection: 'Selection',
  styles: 'Styles',
  document: 'Document',
  page: 'Page',
}

export type FormatStrings = Record<keyof typeof EN, string>

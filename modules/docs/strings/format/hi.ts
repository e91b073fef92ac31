import type { FormatStrings } from './en'

export const HI: FormatStrings = {
  format: 'फ़ॉर्मैट',
  selection: 'चयन',
  styles: 'शैलियाँ',
  document: 'दस्तावेज़',
  page: 'पृष्ठ',
}

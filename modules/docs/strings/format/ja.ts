import type { FormatStrings } from './en'

export const JA: FormatStrings = {
  format: '書式',
  selection: '選択範囲',
  styles: 'スタイル',
  document: '文書',
  page: 'ページ',
}

import type { FormatStrings } from './en'

export const ZH_TW: FormatStrings = {
  format: '格式',
  selection: '選取範圍',
  styles: '樣式',
  document: '文件',
  page: '頁面',
}

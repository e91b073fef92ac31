import type { FormatStrings } from './en'

export const ZH: FormatStrings = {
  format: '格式',
  selection: '所选内容',
  styles: '样式',
  document: '文档',
  page: '页面',
}

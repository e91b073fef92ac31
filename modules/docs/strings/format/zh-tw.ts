import type { FormatStrings } from './en'

export const ZH_TW: FormatStrings = {
  format: '格式',
  selection: '選取範圍',
  styles: '樣式',
  document: '文件',
  page: '頁面',

  capitals: '大寫',
  capitalsNone: '依輸入',
  capitalsAll: '全部大寫',
  capitalsSmall: '小型大寫',
  letterSpacing: '字元間距',

  lineAtLeast: '最小行高',
  lineExactly: '固定行高',
  lineHeight: '行高',
  keepNext: '與下段同頁',
  keepLines: '段落中不分頁',
  pageBreakBefore: '從新頁開始',

  newStyle: '以選取範圍新增樣式',
  styleName: '名稱',
  makeStyle: '建立樣式',
  paragraphCount: '{count} 個段落',
  oneParagraph: '1 個段落',

  numbering: '編號',
  numberFormat: '編號格式',
  startAt: '起始編號',
  numberAt: '編號位置',
  textAt: '文字位置',
  startAgain: '從這裡重新開始',
}

import type { DocsStrings } from './en'

export const ZH_TW: DocsStrings = {
  untitled: '文件',

  pageOf: '第 {page} 頁，共 {pages} 頁',
  pagesSoFar: '第 {page} 頁',
  printing: '正在準備頁面…',

  style: '樣式',
  normalText: '內文',
  clauses: '條款編號（1、1.1、1.1.1）',
  indentMore: '增加縮排',
  indentLess: '減少縮排',
  rightToLeft: '由右至左的段落',

  tableSize: '{columns} 欄 {rows} 列的表格',
  rowAbove: '在上方插入列',
  rowBelow: '在下方插入列',
  columnLeft: '在前面插入欄',
  columnRight: '在後面插入欄',
  deleteRow: '刪除列',
  deleteColumn: '刪除欄',
  deleteTable: '刪除表格',
  mergeCells: '合併儲存格',
  splitCell: '分割儲存格',
  headerRow: '在每頁重複首列',
  cellColour: '儲存格色彩',

  linkAddress: '位址',
  linkHint: '網址或電子郵件地址',
  removeLink: '移除連結',
  linkRefused: '這不是網址，也不是電子郵件地址。',

  indentStart: '文字前縮排',
  indentEnd: '文字後縮排',
  firstLine: '第一行',
  spaceBefore: '段前間距',
  spaceAfter: '段後間距',

  paperSize: '紙張大小',
  orientation: '方向',
  portrait: '直向',
  landscape: '橫向',
  marginTop: '上邊界',
  marginBottom: '下邊界',
  marginLeft: '左邊界',
  marginRight: '右邊界',

  words: '字數',
  characters: '字元數',
  charactersNoSpaces: '字元數（不含空格）',
  paragraphs: '段落數',
  pages: '頁數',

  author: '作者',
  readOnly: '此文件受保護：可以閱讀，不能變更。',
  reply: '回覆',
  deleteComment: '刪除註解',
  acceptAll: '接受所有變更',
  rejectAll: '拒絕所有變更',
  trackChanges: '記錄修訂',

  linkedPicture: '連結的圖片',
  object: '物件',
}

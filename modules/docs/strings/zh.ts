import type { DocsStrings } from './en'

export const ZH: DocsStrings = {
  untitled: '文档',

  pageOf: '第 {page} 页，共 {pages} 页',
  pagesSoFar: '第 {page} 页',
  printing: '正在准备页面…',

  style: '样式',
  normalText: '正文',
  clauses: '条款编号（1、1.1、1.1.1）',
  indentMore: '增加缩进',
  indentLess: '减少缩进',
  rightToLeft: '从右到左的段落',

  tableSize: '{columns} 列 {rows} 行的表格',
  rowAbove: '在上方插入行',
  rowBelow: '在下方插入行',
  columnLeft: '在前面插入列',
  columnRight: '在后面插入列',
  deleteRow: '删除行',
  deleteColumn: '删除列',
  deleteTable: '删除表格',
  mergeCells: '合并单元格',
  splitCell: '拆分单元格',
  headerRow: '在每页重复首行',
  cellColour: '单元格颜色',

  linkAddress: '地址',
  linkHint: '网址或电子邮件地址',
  removeLink: '删除链接',
  linkRefused: '这不是网址，也不是电子邮件地址。',

  indentStart: '文本前缩进',
  indentEnd: '文本后缩进',
  firstLine: '首行',
  spaceBefore: '段前间距',
  spaceAfter: '段后间距',

  paperSize: '纸张大小',
  orientation: '方向',
  portrait: '纵向',
  landscape: '横向',
  marginTop: '上边距',
  marginBottom: '下边距',
  marginLeft: '左边距',
  marginRight: '右边距',

  words: '字数',
  characters: '字符数',
  charactersNoSpaces: '字符数（不计空格）',
  paragraphs: '段落数',
  pages: '页数',

  author: '作者',
  readOnly: '此文档受保护：可以阅读，不能更改。',
  reply: '回复',
  deleteComment: '删除批注',
  acceptAll: '接受所有更改',
  rejectAll: '拒绝所有更改',
  trackChanges: '记录修订',

  linkedPicture: '链接的图片',
  object: '对象',
}

import type { DocsStrings } from './en'

export const JA: DocsStrings = {
  untitled: '文書',

  pageOf: '{page} / {pages} ページ',
  pagesSoFar: '{page} ページ',
  printing: 'ページを準備しています…',

  style: 'スタイル',
  normalText: '標準の本文',
  clauses: '条項番号 (1、1.1、1.1.1)',
  indentMore: 'インデントを増やす',
  indentLess: 'インデントを減らす',
  rightToLeft: '右から左への段落',

  tableSize: '{columns} 列 {rows} 行の表',
  rowAbove: '上に行を挿入',
  rowBelow: '下に行を挿入',
  columnLeft: '前に列を挿入',
  columnRight: '後に列を挿入',
  deleteRow: '行を削除',
  deleteColumn: '列を削除',
  deleteTable: '表を削除',
  mergeCells: 'セルを結合',
  splitCell: 'セルを分割',
  headerRow: '先頭行を各ページに繰り返す',
  cellColour: 'セルの色',

  linkAddress: 'アドレス',
  linkHint: 'Web アドレスまたはメール アドレス',
  removeLink: 'リンクを削除',
  linkRefused: 'Web アドレスでもメール アドレスでもありません。',

  indentStart: '本文の前のインデント',
  indentEnd: '本文の後のインデント',
  firstLine: '最初の行',
  spaceBefore: '段落前の間隔',
  spaceAfter: '段落後の間隔',

  paperSize: '用紙サイズ',
  orientation: '印刷の向き',
  portrait: '縦',
  landscape: '横',
  marginTop: '上余白',
  marginBottom: '下余白',
  marginLeft: '左余白',
  marginRight: '右余白',

  words: '単語数',
  characters: '文字数',
  charactersNoSpaces: '文字数 (スペースを除く)',
  paragraphs: '段落数',
  pages: 'ページ数',

  author: '作成者',
  readOnly: 'この文書は保護されています。閲覧はできますが、変更はできません。',
  reply: '返信',
  deleteComment: 'コメントを削除',
  acceptAll: 'すべての変更を承諾',
  rejectAll: 'すべての変更を元に戻す',
  trackChanges: '変更履歴を記録',

  linkedPicture: 'リンクされた画像',
  object: 'オブジェクト',
}

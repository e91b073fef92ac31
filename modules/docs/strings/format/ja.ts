import type { FormatStrings } from './en'

export const JA: FormatStrings = {
  format: '書式',
  selection: '選択範囲',
  styles: 'スタイル',
  document: '文書',
  page: 'ページ',

  capitals: '大文字',
  capitalsNone: '入力どおり',
  capitalsAll: 'すべて大文字',
  capitalsSmall: '小型英大文字',
  letterSpacing: '文字間隔',

  lineAtLeast: '最小値',
  lineExactly: '固定値',
  lineHeight: '行の高さ',
  keepNext: '次の段落と分離しない',
  keepLines: '段落を分割しない',
  pageBreakBefore: '新しいページから開始',

  newStyle: '選択範囲から新しいスタイル',
  styleName: '名前',
  makeStyle: 'スタイルを作成',
  paragraphCount: '{count} 段落',
  oneParagraph: '1 段落',

  numbering: '番号',
  numberFormat: '番号の形式',
  startAt: '開始番号',
  numberAt: '番号の位置',
  textAt: '本文の位置',
  startAgain: 'ここから振り直す',
}

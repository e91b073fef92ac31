/*
 * The words of the Markdown editor in traditional Chinese; the region in the file's name still
 * fits the pattern in index.ts.
 */
import type { MarkdownStrings } from './en'

/**
 * A document is 文件 here, which in the simplified table would mean a file.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: '段落樣式',
  plainText: '內文',
  code: '程式碼',
  taskList: '工作清單',
  quote: '引用',
  codeBlock: '程式碼區塊',
  formula: '公式',
  rule: '水平線',
  view: '檢視',
  textView: '文字',
  splitView: '文字與預覽',
  previewView: '預覽',
  linkText: '連結文字',
  column: '欄 {number}',
  words: '字數：{count}',
  characters: '字元數：{count}',
  previewStuck: '此文字過於複雜，無法預覽。您可以繼續撰寫。',
  placeholder: '開始撰寫…',
  openFailed: '無法開啟文件：{error}',
  picturesLeftOut: '找不到、因此新文件中缺少的圖片：{names}',
}

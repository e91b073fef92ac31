/*
 * The Japanese words of the Markdown editor.
 */
import type { MarkdownStrings } from './en'

/**
 * plainText, a style of paragraph, is 本文, while textView, one of the views, is テキスト: the two must
 * not be merged because English has one word for both.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: '段落スタイル',
  plainText: '本文',
  code: 'コード',
  taskList: 'タスクリスト',
  quote: '引用',
  codeBlock: 'コードブロック',
  formula: '数式',
  rule: '水平線',
  view: '表示',
  textView: 'テキスト',
  splitView: 'テキストとプレビュー',
  previewView: 'プレビュー',
  linkText: 'リンクの文字列',
  column: '列 {number}',
  words: '単語数: {count}',
  characters: '文字数: {count}',
  previewStuck: 'このテキストは複雑すぎるためプレビューできません。編集は続けられます。',
  placeholder: 'ここに入力…',
  openFailed: '文書を開けませんでした: {error}',
  picturesLeftOut: '見つからず、新しい文書に含まれていない画像：{names}',
}

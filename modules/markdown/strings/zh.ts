/*
 * The words of the Markdown editor in simplified Chinese.
 */
import type { MarkdownStrings } from './en'

/**
 * They can't be converted sign by sign into those of zh-TW.ts: a document is 文档 here and 文件 there.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: '段落样式',
  plainText: '正文',
  code: '代码',
  taskList: '任务列表',
  quote: '引用',
  codeBlock: '代码块',
  formula: '公式',
  rule: '水平线',
  view: '视图',
  textView: '文本',
  splitView: '文本和预览',
  previewView: '预览',
  linkText: '链接文字',
  column: '列 {number}',
  words: '字数：{count}',
  characters: '字符数：{count}',
  previewStuck: '此文本过于复杂，无法预览。您可以继续编写。',
  placeholder: '开始撰写…',
  openFailed: '无法打开文档：{error}',
  picturesLeftOut: '未找到、因此新文档中缺少的图片：{names}',
}

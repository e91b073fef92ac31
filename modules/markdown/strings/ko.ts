/*
 * The Korean words of the Markdown editor.
 */
import type { MarkdownStrings } from './en'

/**
 * plainText and textView differ here, 본문 for the paragraph style and 텍스트 for the view. Values in
 * braces come last, so no particle has to fit them.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: '단락 스타일',
  plainText: '본문',
  code: '코드',
  taskList: '작업 목록',
  quote: '인용문',
  codeBlock: '코드 블록',
  formula: '수식',
  rule: '가로줄',
  view: '보기',
  textView: '텍스트',
  splitView: '텍스트 및 미리 보기',
  previewView: '미리 보기',
  linkText: '링크 텍스트',
  column: '열 {number}',
  words: '단어 수: {count}',
  characters: '문자 수: {count}',
  previewStuck: '이 텍스트는 너무 복잡하여 미리 볼 수 없습니다. 계속 작성할 수 있습니다.',
  placeholder: '여기에 작성하세요…',
  openFailed: '문서를 열 수 없습니다: {error}',
  picturesLeftOut: '찾을 수 없어 새 문서에 빠진 그림: {names}',
}

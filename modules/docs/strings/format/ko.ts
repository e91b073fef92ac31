import type { FormatStrings } from './en'

export const KO: FormatStrings = {
  format: '서식',
  selection: '선택 영역',
  styles: '스타일',
  document: '문서',
  page: '페이지',
}

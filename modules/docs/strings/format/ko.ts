import type { FormatStrings } from './en'

export const KO: FormatStrings = {
  format: '서식',
  selection: '선택 영역',
  styles: '스타일',
  document: '문서',
  page: '페이지',

  capitals: '대문자',
  capitalsNone: '입력한 대로',
  capitalsAll: '모두 대문자',
  capitalsSmall: '작은 대문자',
  letterSpacing: '자간',

  lineAtLeast: '최소',
  lineExactly: '고정',
  lineHeight: '줄 높이',
  keepNext: '다음 단락과 함께',
  keepLines: '줄을 함께 유지',
  pageBreakBefore: '새 페이지에서 시작',

  newStyle: '선택 영역으로 새 스타일',
  styleName: '이름',
  makeStyle: '스타일 만들기',
  paragraphCount: '단락 {count}개',
  oneParagraph: '단락 1개',

  numbering: '번호 매기기',
  numberFormat: '번호',
  startAt: '시작 번호',
  numberAt: '번호 위치',
  textAt: '텍스트 위치',
  startAgain: '여기서 다시 시작',
}

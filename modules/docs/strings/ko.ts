import type { DocsStrings } from './en'

export const KO: DocsStrings = {
  untitled: '문서',

  pageOf: '{pages}페이지 중 {page}페이지',
  pagesSoFar: '{page}페이지',
  printing: '페이지를 준비하는 중…',

  style: '스타일',
  normalText: '일반 텍스트',
  clauses: '조항 번호(1, 1.1, 1.1.1)',
  indentMore: '들여쓰기',
  indentLess: '내어쓰기',
  rightToLeft: '오른쪽에서 왼쪽 단락',

  tableSize: '{columns}열 {rows}행 표',
  rowAbove: '위에 행 삽입',
  rowBelow: '아래에 행 삽입',
  columnLeft: '앞에 열 삽입',
  columnRight: '뒤에 열 삽입',
  deleteRow: '행 삭제',
  deleteColumn: '열 삭제',
  deleteTable: '표 삭제',
  mergeCells: '셀 병합',
  splitCell: '셀 분할',
  headerRow: '모든 페이지에 첫 행 반복',
  cellColour: '셀 색',

  linkAddress: '주소',
  linkHint: '웹 주소 또는 전자 메일 주소',
  removeLink: '링크 제거',
  linkRefused: '웹 주소나 전자 메일 주소가 아닙니다.',

  indentStart: '텍스트 앞 들여쓰기',
  indentEnd: '텍스트 뒤 들여쓰기',
  firstLine: '첫 줄',
  spaceBefore: '위 간격',
  spaceAfter: '아래 간격',

  paperSize: '용지 크기',
  orientation: '용지 방향',
  portrait: '세로',
  landscape: '가로',
  marginTop: '위쪽 여백',
  marginBottom: '아래쪽 여백',
  marginLeft: '왼쪽 여백',
  marginRight: '오른쪽 여백',

  words: '단어',
  characters: '문자',
  charactersNoSpaces: '공백 제외 문자',
  paragraphs: '단락',
  pages: '페이지',

  author: '작성자',
  readOnly: '이 문서는 보호되어 있어 읽을 수만 있고 변경할 수 없습니다.',
  reply: '답글',
  deleteComment: '메모 삭제',
  acceptAll: '모든 변경 내용 적용',
  rejectAll: '모든 변경 내용 취소',
  trackChanges: '변경 내용 추적',

  linkedPicture: '연결된 그림',
  object: '개체',
}

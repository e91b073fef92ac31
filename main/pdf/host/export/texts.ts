// What the user reads while a PDF is exported.

import { LANGS, createI18n, getUiLang, type StringTables, type TextParams } from '../../../../common'

const EN = {
  busyWord: 'A Word export is already in progress. Please wait for it to finish.',
  busy: 'An export is already in progress. Please wait for it to finish.',
  stop: 'Stop Exporting',
  failed: 'Export as {format} failed',

  scannedMsg: 'Scanned document detected',
  scannedWord: 'The local conversion exported the pages as images to preserve their appearance.',
  scannedPowerPoint: 'Each page was exported as a full-page image; the text on the slides is not editable.',
  scannedExcel: "Scanned pages cannot be converted to cells; each page's worksheet carries a notice row instead.",
  imagesMsg: 'Some pages were exported as images',
  imagesDetail: 'Page(s) {pages} could not be reliably reconstructed and were exported as full-page images.',
  noticesMsg: 'Some pages were not converted to cells',
  noticesDetail: 'Pages {pages} could not be converted to cells; their worksheets carry a notice row instead.',
  ocrMsg: 'Scanned pages converted to editable text',
  ocrDetail: 'Page(s) {pages} were scans; their text was recovered with on-device OCR. Please proofread the result.',
  ocrMissing:
    'To get editable text from scans, install the free program Tesseract (Debian, Ubuntu: apt install tesseract-ocr) and export again.',
  lostMsg: 'Some content is missing',
  lostDetail: 'Page(s) {pages} show more than could be exported.',

  unsupported: 'This PDF uses certificate-based or otherwise unsupported encryption and cannot be converted locally.',
  corrupt: 'The file is damaged or not a valid PDF and cannot be converted.',

  pwdTitle: 'Enter Password',
  pwdPrompt: 'This PDF is encrypted. Enter the password to open it:',
  pwdRetryPrompt: 'Incorrect password. Please try again.',
  pwdOk: 'OK',
  pwdVerifying: 'Verifying password…',
  pwdLabel: 'Password',
  pwdPlaceholder: 'Enter the open password',
  pwdShow: 'Show password',
  pwdHide: 'Hide password',
}

export type ExportTextKey = keyof typeof EN

const PT: Record<ExportTextKey, string> = {
  busyWord: 'Já há uma exportação para Word em curso. Aguarde que termine.',
  busy: 'Já há uma exportação em curso. Aguarde que termine.',
  stop: 'Parar a exportação',
  failed: 'Não foi possível exportar como {format}',

  scannedMsg: 'Documento digitalizado detetado',
  scannedWord: 'A conversão local exportou as páginas como imagens para preservar o seu aspeto.',
  scannedPowerPoint: 'Cada página foi exportada como imagem; o texto dos diapositivos não é editável.',
  scannedExcel: 'As páginas digitalizadas não podem ser convertidas em células; a folha de cada página tem uma linha de aviso.',
  imagesMsg: 'Algumas páginas foram exportadas como imagens',
  imagesDetail: 'Não foi possível reconstruir com segurança a(s) página(s) {pages}, que foram exportadas como imagens de página inteira.',
  noticesMsg: 'Algumas páginas não foram convertidas em células',
  noticesDetail: 'Não foi possível converter em células as páginas {pages}; as respetivas folhas têm uma linha de aviso.',
  ocrMsg: 'Páginas digitalizadas convertidas em texto editável',
  ocrDetail: 'A(s) página(s) {pages} eram digitalizações; o texto foi reconhecido neste computador. Reveja o resultado.',
  ocrMissing:
    'Para obter texto editável de digitalizações, instale o programa gratuito Tesseract (Debian, Ubuntu: apt install tesseract-ocr tesseract-ocr-por) e exporte de novo.',
  lostMsg: 'Falta algum conteúdo',
  lostDetail: 'A(s) página(s) {pages} mostram mais do que foi possível exportar.',

  unsupported: 'Este PDF usa encriptação baseada em certificado ou outra que não é suportada e não pode ser convertido localmente.',
  corrupt: 'O ficheiro está danificado ou não é um PDF válido e não pode ser convertido.',

  pwdTitle: 'Introduzir palavra-passe',
  pwdPrompt: 'Este PDF está encriptado. Introduza a palavra-passe para o abrir:',
  pwdRetryPrompt: 'Palavra-passe incorreta. Tente novamente.',
  pwdOk: 'OK',
  pwdVerifying: 'A verificar a palavra-passe…',
  pwdLabel: 'Palavra-passe',
  pwdPlaceholder: 'Introduza a palavra-passe de abertura',
  pwdShow: 'Mostrar palavra-passe',
  pwdHide: 'Ocultar palavra-passe',
}

const translate = createI18n(Object.fromEntries(LANGS.map(lang => [lang, lang === 'pt' ? PT : EN])) as StringTables<ExportTextKey>)

export function tExport(key: ExportTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}

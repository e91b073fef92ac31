export type { PageFonts } from './fonts'
export { insertTexts } from './insert-texts'
export { replaceTexts } from './replace-texts'
export { checkTextEdits, verifyTexts } from './check-texts'

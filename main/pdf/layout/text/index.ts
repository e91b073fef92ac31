export { HYPHEN_MARKER, hasFiguresAlone, isBullet, isVisibleCode, isWritten } from './char-classes'
export { clusterCombiningMarks, groupIntoLines } from './lines'
export { charGap, groupIntoWords, isLetterSpacedLine, medianCharGap, spaceGapThreshold } from './words'
export { firstStrongDir, normalizeArabicForms } from './right-to-left'
export { analyzeChars, analyzeLines, analyzeTypedLine } from './spans'
export {
  calibrateFontSizes,
  dedupeDoubleDrawnChars,
  joinDrawnAccents,
  normalizeCjkDashes,
  normalizeRegionalFontArtifacts,
} from './clean-characters'
export { lineFontSize, lineText, medianFontSize, roomForFirstWord, withoutBreak } from './line-measures'
export { areSentences, type BodyContext } from './paragraph-breaks'
export { bodyContextOf, groupIntoBlocks } from './paragraphs'
export { isVerseStack } from './verse'
export { settleStretchedLines } from './stretched-lines'
export { turnedBlocks } from './turned-blocks'
export { partTurnedText, turnChars, type PageTurn } from './turned-text'

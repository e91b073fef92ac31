export { drawingOfStream, pageContentOf } from './content-of'
export { readMarks, type ReadDrawing } from './read-marks'
export { readTokens, type TokenKind } from './read-tokens'
export { SpliceError, shiftOf, spliceDrawing, type AddedPiece, type LineShift, type NewText } from './splice-drawing'

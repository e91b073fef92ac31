export { FontFileError, OPENTYPE, bytesReader, faceOffsets, readTable, readTableDir, type ReadAt, type TableDirectory } from './tables'
export { readFaceNames, type FaceNames } from './names'
export { extractFace, extractFaceWithout } from './extract-face'
export { cmapSubtable, glyphOf, parseCmap, type CharacterMap } from './character-map'

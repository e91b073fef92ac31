export { installedFontPlaces, installedFonts, shippedFonts, type FontPlaces } from './installed-fonts'
export { fontFolders, type FontFolders } from './folders'
export { SystemFonts, isTruetype, type SystemFontsOptions } from './system-fonts'
export { bestFaces, type FaceReference } from './font-index'

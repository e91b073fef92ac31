export { ObjectCopier } from './object-copier'
export { arrangePages, placeOf } from './arrange-pages'
export { renameBookmarks } from './bookmarks'
export {
  extractPages,
  insertBlankPage,
  insertPdf,
  mergePdfs,
  replacePages,
  splitPdf,
  type NamedPdf,
  type PagesInserted,
} from './move-between-files'
export { cropPages, setPageSize, splitIntoTiles } from './page-boxes'
export { placeOnSheets } from './sheets'

export { compareFiles, compareWithFile, openComparison } from './choose-versions'
export { comparedDocument } from './compared-document'

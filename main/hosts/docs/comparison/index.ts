export { compareFiles, compareWithFile } from './choose-versions'
export { comparedDocument } from './compared-document'

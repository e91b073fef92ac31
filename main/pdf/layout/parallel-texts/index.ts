export { detectParallelTexts, rowOfTexts } from './detect-parallel-texts'

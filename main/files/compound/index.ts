export { CompoundFile, writeCompoundFile } from './compound-file'

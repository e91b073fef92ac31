export { FileTemplates } from './file-templates'

export { FileTemplates, pickerLabels } from './file-templates'
export { consumeFileTemplateForTab, queueFileTemplateForTab } from './queued-templates'

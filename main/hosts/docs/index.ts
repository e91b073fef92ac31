export { createAiDocument } from './ai-documents'
export { createDocsHost } from './docs-host'
export type { DocsHostParts } from './requests'

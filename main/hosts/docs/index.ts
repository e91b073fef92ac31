export { createAiDocument } from './ai-documents'
export { createDocsHost } from './docs-host'
export { offerDrafts } from './recovery'
export type { DocsHostParts } from './requests'

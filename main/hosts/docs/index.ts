export { createAiDocument } from './ai-documents'
export { createDocsHost } from './docs-host'
export { offerDrafts } from './offer-drafts'
export type { DocsHostParts } from './requests'

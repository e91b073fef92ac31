export { offerDrafts } from './offer-drafts'
export { recoverDocBytes } from './recover-document'
export { recoveryCopiesOf, type RecoveryCopies } from './recovery-copies'
export { forgetUnsavedWork, writeRecoveryCopy } from './unsaved-work'

export { offerDrafts } from './offer-drafts'
export { recoverDocBytes } from './recover-document'
export { forgetUnsavedWork, recoveryCopiesOf, writeRecoveryCopy } from './unsaved-work'

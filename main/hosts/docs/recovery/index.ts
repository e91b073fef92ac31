export { leftDrafts } from './left-drafts'
export { recoverDocBytes } from './recover-document'
export { forgetUnsavedWork, writeRecoveryCopy } from './unsaved-work'

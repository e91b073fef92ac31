export { askToRestore } from './ask-to-restore'
export { isOfEarlierRun, newDraftName } from './draft-names'
export { offerCopy } from './offer-copy'
export { RecoveryCopies } from './recovery-copies'

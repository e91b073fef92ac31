export { askToRestore } from './ask-to-restore'
export { isOfEarlierRun, newDraftName, titleOfDraft } from './draft-names'
export { offerCopy } from './offer-copy'
export { RecoveryCopies } from './recovery-copies'

export { askToRestore, type RestoreAnswer } from './ask-to-restore'
export { isDraftName, isOfEarlierRun, newDraftName } from './draft-names'
export { offerCopy } from './offer-copy'
export { RecoveryCopies, type OwnWork } from './recovery-copies'

export { XlsxSidecarClient, type SidecarClientOptions } from './sidecar-client'
export { SaveEditsTransferStore } from './save-edits-transfer-store'
export { readArchiveEntryText } from './entry-source'
export { saveWorkbookViaSidecar } from './save-workbook'

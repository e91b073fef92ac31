export { XlsxSidecarClient, type SidecarClientOptions } from './sidecar-client'
export { SaveEditsTransferStore, type SaveEditsChunk } from './save-edits-transfer-store'
export { readArchiveEntryText } from './entry-source'
export { saveWorkbookViaSidecar, type WorkbookSaveOrder, type WorkbookSaveOutcome } from './save-workbook'

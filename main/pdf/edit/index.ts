export { PdfEditError, applySaveRequest, type AppliedRequest } from './apply-save-request'

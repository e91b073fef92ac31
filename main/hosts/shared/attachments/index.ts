export { answerAttachmentRequests } from './answer-attachments'
export type { ParseFileToText } from './attachments'

export { parseFileToText } from './attachments'
export { createAiHost } from './host'
export { streamForProvider } from './protocols'
export { answerAiRequests } from './requests'

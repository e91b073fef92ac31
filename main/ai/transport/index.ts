export { aiErrorCode, httpBodyDetail, isAiNetworkError, isAiOverloadedError } from './failures'
export { readBytes, readText } from './reply-body'
export { parseToolInput } from './tool-input'
export {
  addressBelow,
  askOnce,
  ostrivanAttributionHeaders,
  streamReply,
  type AiRequest,
  type AiStreamCallbacks,
  type AiTurn,
  type ReplyReader,
} from './turn'
export { AI_CHAT_RESPONSE_TIMEOUT_MS, createStreamWatchdog, type StreamWatchdog } from './watchdog'

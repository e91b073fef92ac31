export { aiErrorCode, httpBodyDetail, isAiNetworkError, isAiOverloadedError } from './failures'
export { parseToolInput } from './tool-input'
export { askOnce, streamReply, type AiRequest, type AiStreamCallbacks, type AiTurn, type ReplyReader } from './turn'
export { AI_CHAT_RESPONSE_TIMEOUT_MS, createStreamWatchdog, type StreamWatchdog } from './watchdog'

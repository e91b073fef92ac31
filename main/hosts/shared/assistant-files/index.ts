export { answerAssistantFileRequests } from './answer-requests'

export { answerServiceRequests } from './answer-requests'
export type { ServiceShell } from './surroundings'

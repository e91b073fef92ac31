export { Thread, tooLarge } from './thread'
export { answerJobs } from './answer-jobs'

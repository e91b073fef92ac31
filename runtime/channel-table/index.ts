export { ANY_PAGE, answerPages, checked, type Check } from './answers'
export { operationsOf, type OperationsOf } from './operations'
export { channelTable, channelsOf, form, type TableParts } from './table'

export { ANY_PAGE, answerPages, checked, type Check } from './answers'
export { operationsOf, type OperationsOf } from './operations'
export { channelTable, channelsOf, form, heardOn, type TableParts } from './table'

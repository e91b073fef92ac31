export {
  checkCounterparty,
  counterpartyLimits,
  getCounterpartyCheck,
  listCounterpartyHistory,
  openCounterpartyReport,
  searchCounterparties,
} from './counterparties'

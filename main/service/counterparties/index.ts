export {
  checkCounterparty,
  counterpartyLimits,
  getCounterpartyCheck,
  listCounterpartyHistory,
  searchCounterparties,
} from './counterparties'

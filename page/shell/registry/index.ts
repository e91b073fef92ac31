export { CounterpartiesView } from './CounterpartiesView'

export { detectRuleSeparatedZones } from './detect-zones'
export { buildStackCell } from './stack-cell'

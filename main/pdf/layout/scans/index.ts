export { recogniseScan, type RecognisedScan } from './recognise-scan'

export { mathMLToOmml } from './from-mathml'
export { ommlToLatex } from './latex'
export { ommlToMathML } from './mathml'
export { ommlFragmentsOf } from './omml'

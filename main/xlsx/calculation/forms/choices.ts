// Functions that calculate only what they choose.

import { NOTHING, type Node } from '../formulas'
import { compareValues, forEach, isMany, single, toNumber, toTruth } from '../functions'
import type { Form, Scope } from '../scope'
import { Fail, NA, VALUE, type Scalar, type Value } from '../values'

const FALSE: Node = { kind: 'constant', value: false }

/** `choose` is given what decides, and answers which of `given` counts, or an error. It is asked for each of several values. */
function choosing(deciding: Value, given: readonly Node[], scope: Scope, choose: (value: Scalar) => number | Fail): Value {
  const chosen = (value: Scalar): number | Fail => (value instanceof Fail ? value : orFail(() => choose(value)))
  if (!isMany(deciding, scope)) {
    const at = chosen(single(deciding, scope))
    return at instanceof Fail ? at : scope.run(given[at]!)
  }
  const places = [...new Set([null, ...scope.rows(deciding).flat()].map(chosen))].filter(at => typeof at === 'number')
  const options = places.map(at => scope.run(given[at]!))
  return forEach([deciding, ...options], scope, ([value, ...found]) => {
    const at = chosen(value as Scalar)
    return at instanceof Fail ? at : single(found[places.indexOf(at)]!, scope)
  })
}

function orFail<Found>(find: () => Found): Found | Fail {
  try {
    return find()
  } catch (error) {
    if (error instanceof Fail) return error
    throw error
  }
}

/** The second argument stands for each error of the first that `isMeant`. */
function replacingErrors(isMeant: (error: Fail) => boolean): Form {
  return ([tried = NOTHING, otherwise = NOTHING], scope) => {
    const value = scope.run(tried)
    const replace = (one: Scalar): boolean => one instanceof Fail && isMeant(one)
    if (!isMany(value, scope)) {
      const one = single(value, scope)
      return replace(one) ? scope.run(otherwise) : one
    }
    return forEach([value, scope.run(otherwise)], scope, ([one, other]) =>
      replace(one as Scalar) ? single(other!, scope) : (one as Scalar),
    )
  }
}

export const CHOICES: Record<string, Form> = {
  IF: ([condition = NOTHING, then = NOTHING, otherwise = FALSE], scope) =>
    choosing(scope.run(condition), [then, otherwise], scope, value => (toTruth(value, scope.writing) ? 0 : 1)),
  IFS: ([condition, then = NOTHING, ...others], scope) => {
    if (!condition) return NA
    return choosing(scope.run(condition), [then, { kind: 'call', name: 'IFS', given: others }], scope, value =>
      toTruth(value, scope.writing) ? 0 : 1,
    )
  },
  IFERROR: replacingErrors(() => true),
  IFNA: replacingErrors(error => error === NA),
  CHOOSE: ([number = NOTHING, ...options], scope) =>
    choosing(scope.run(number), options, scope, value => {
      const at = Math.trunc(toNumber(value, scope.writing)) - 1
      return at in options ? at : VALUE
    }),
  SWITCH: ([deciding = NOTHING, ...cases], scope) =>
    choosing(scope.run(deciding), cases, scope, value => {
      for (let at = 0; at + 1 < cases.length; at += 2) {
        const wanted = single(scope.run(cases[at]!), scope)
        if (wanted instanceof Fail) return wanted
        if (compareValues(value, wanted) === 0) return at + 1
      }
      return cases.length % 2 === 1 ? cases.length - 1 : NA
    }),
}

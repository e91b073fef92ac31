// CONVERT: one unit in another.

import { NA, type Scalar } from '../values'
import { number, text } from './kinds'
import { row } from './row'

/** What each is in the first of its kind. Those with a star may have prefixes, as "k" for a thousand. */
const UNITS = `
  g* 1 sg 14593.902937206365 lbm 453.59237 u* 1.66053906660e-24 ozm 28.349523125 grain 0.06479891 cwt 45359.237 shweight 45359.237
  uk_cwt 50802.34544 lcwt 50802.34544 hweight 50802.34544 stone 6350.29318 ton 907184.74 uk_ton 1016046.9088 LTON 1016046.9088 brton 1016046.9088
  | m* 1 mi 1609.344 Nmi 1852 in 0.0254 ft 0.3048 yd 0.9144 ang* 1e-10 ell 1.143 ly* 9460730472580800 parsec* 30856775814913670 pc* 30856775814913670
  Picapt 0.0003527777777777778 Pica 0.0003527777777777778 pica 0.004233333333333333 survey_mi 1609.3472186944373
  | sec* 1 s* 1 min 60 mn 60 hr 3600 day 86400 d 86400 yr 31557600
  | Pa* 1 p* 1 atm* 101325 at* 101325 mmHg* 133.322 psi 6894.757293168362 Torr 133.32236842105263
  | N* 1 dyn* 1e-5 dy* 1e-5 lbf 4.4482216152605 pond* 0.00980665
  | J* 1 e* 1e-7 c* 4.184 cal* 4.1868 eV* 1.602176634e-19 ev* 1.602176634e-19 HPh 2684519.537696173 hh 2684519.537696173 Wh* 3600 wh* 3600
  flb 1.3558179483314004 BTU 1055.05585262 btu 1055.05585262
  | W* 1 w* 1 HP 745.6998715822702 h 745.6998715822702 PS 735.49875
  | T* 1 ga* 1e-4
  | l* 1 L* 1 lt* 1 tsp 0.00492892159375 tspm 0.005 tbs 0.01478676478125 oz 0.0295735295625 cup 0.2365882365 pt 0.473176473 us_pt 0.473176473
  uk_pt 0.56826125 qt 0.946352946 uk_qt 1.1365225 gal 3.785411784 uk_gal 4.54609 ang3* 1e-27 ang^3* 1e-27 barrel 158.987294928 bushel 35.23907016688
  ft3 28.316846592 ft^3 28.316846592 in3 0.016387064 in^3 0.016387064 m3* 1000 m^3* 1000 mi3 4168181825440.5796 mi^3 4168181825440.5796
  yd3 764.554857984 yd^3 764.554857984 Nmi3 6352182208000 Nmi^3 6352182208000 GRT 2831.6846592 regton 2831.6846592 MTON 1132.67386368
  | m2* 1 m^2* 1 uk_acre 4046.8564224 us_acre 4046.872609874252 ang2* 1e-20 ang^2* 1e-20 ar* 100 ft2 0.09290304 ft^2 0.09290304 ha 10000
  in2 0.00064516 in^2 0.00064516 mi2 2589988.110336 mi^2 2589988.110336 Nmi2 3429904 Nmi^2 3429904 Morgen 2500 yd2 0.83612736 yd^2 0.83612736
  | bit* 1 byte* 8
  | m/s* 1 m/sec* 1 m/h* 0.0002777777777777778 m/hr* 0.0002777777777777778 mph 0.44704 kn 0.5144444444444445 admkn 0.5147733333333333
`

const PREFIXES = new Map(
  'Y 24 Z 21 E 18 P 15 T 12 G 9 M 6 k 3 h 2 da 1 e 1 d -1 c -2 m -3 u -6 n -9 p -12 f -15 a -18 z -21 y -24'
    .split(/ (?=[A-Za-z])/)
    .map(pair => pair.split(' ') as [string, string])
    .map(([sign, power]) => [sign, 10 ** Number(power)]),
)
const BINARY_PREFIXES = new Map(['ki', 'Mi', 'Gi', 'Ti', 'Pi', 'Ei', 'Zi', 'Yi'].map((sign, at) => [sign, 1024 ** (at + 1)]))

interface Unit {
  kind: number
  size: number
  /** How often a prefix counts: two or three times in areas and volumes. */
  power?: number
}

const KNOWN = new Map<string, Unit>(
  UNITS.split('|').flatMap((line, kind) => {
    const words = line.trim().split(/\s+/)
    return words.flatMap((word, at): [string, Unit][] => {
      if (at % 2 === 1) return []
      const name = word.replace(/\*$/, '')
      return [[name, { kind, size: Number(words[at + 1]), ...(word !== name && { power: Number(/\d$/.exec(name)?.[0] ?? 1) }) }]]
    })
  }),
)

/** Kelvins from these, and these from kelvins. */
const TEMPERATURES: Record<string, readonly [toKelvin: (value: number) => number, fromKelvin: (value: number) => number]> = {
  K: [value => value, value => value],
  C: [value => value + 273.15, value => value - 273.15],
  F: [value => ((value + 459.67) * 5) / 9, value => (value * 9) / 5 - 459.67],
  Rank: [value => (value * 5) / 9, value => (value * 9) / 5],
  Reau: [value => value * 1.25 + 273.15, value => (value - 273.15) / 1.25],
}
const temperatureOf = (name: string): (typeof TEMPERATURES)[string] | undefined =>
  Object.hasOwn(TEMPERATURES, name)
    ? TEMPERATURES[name]
    : name === 'cel'
      ? TEMPERATURES['C']
      : name === 'fah'
        ? TEMPERATURES['F']
        : name === 'kel'
          ? TEMPERATURES['K']
          : undefined

function unitOf(name: string): Unit | undefined {
  const known = KNOWN.get(name)
  if (known) return known
  for (const length of [2, 1]) {
    const unit = KNOWN.get(name.slice(length))
    const prefix =
      PREFIXES.get(name.slice(0, length)) ??
      (name.endsWith('bit') || name.endsWith('byte') ? BINARY_PREFIXES.get(name.slice(0, length)) : undefined)
    if (unit?.power !== undefined && prefix !== undefined) return { kind: unit.kind, size: unit.size * prefix ** unit.power }
  }
  return undefined
}

function converted(value: number, from: string, to: string): Scalar {
  const [warmth, wanted] = [temperatureOf(from), temperatureOf(to)]
  if (warmth && wanted) return from === to ? value : Number(wanted[1](warmth[0](value)).toPrecision(14))
  const [first, second] = [unitOf(from), unitOf(to)]
  return first && second && first.kind === second.kind ? (value * first.size) / second.size : NA
}

export const UNIT_CONVERSION = { CONVERT: row([number, text, text], ([value, from, to]) => converted(value, from, to)) }

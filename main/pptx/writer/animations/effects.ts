// The effects that can be chosen for an animation, and what each does to its shape.

import { element } from '../../../office-graphics/markup'

export interface EffectTarget {
  /** The id of the shape in its XML. */
  spid: number
  /** Only this paragraph of its text. */
  paragraph?: number
}

/**
 * What a behaviour needs to write its node. Each `p:cTn` takes an id of its own from `nextId`, so
 * an effect with three behaviours calls it three times.
 */
interface Behaviors extends EffectTarget {
  durationMs: number
  motionPath?: string
  nextId: () => number
}

/** Writes one node of an effect. */
type Behavior = (effect: Behaviors) => string

/**
 * Class, number and subtype are what an effect is recognised by when it is read; a missing subtype
 * counts as 0. The behaviours are written in the order of the list.
 */
interface Effect {
  presetID: number
  presetClass: 'entr' | 'emph' | 'exit' | 'path'
  presetSubtype?: number
  behaviors: readonly Behavior[]
}

/** A quarter of the slide's width to the right. */
export const DEFAULT_MOTION_PATH = 'M 0 0 L 0.25 0'

/**
 * These constants and the table below call functions that are declared further down. That works
 * because function declarations are hoisted; as arrow functions in constants they would fail on
 * loading.
 */
const show = setVisibility('visible', () => 0)
const hide = setVisibility('hidden', () => 0)
/**
 * The switch takes 1 ms, so it starts at 499 of 500 ms and is done just when the effect ends. Any
 * earlier, it would cut off what is still to be seen.
 */
const hideAtEnd = setVisibility('hidden', durationMs => durationMs - 1)

/**
 * Entrances begin with `show`, as the shape is hidden until then; exits end hidden. Positions are
 * shares of the slide and mean the middle of the shape, so `1+#ppt_h/2` puts it just below the
 * lower edge. The order of the entries counts: where a subtype is not known, the first entry with
 * the same class and number is taken.
 */
export const EFFECTS = {
  appear: { presetID: 1, presetClass: 'entr', behaviors: [show] },
  fade: { presetID: 10, presetClass: 'entr', behaviors: [show, filter('in', 'fade')] },
  flyIn: {
    presetID: 2,
    presetClass: 'entr',
    presetSubtype: 4,
    behaviors: [show, move('ppt_x', '#ppt_x', '#ppt_x'), move('ppt_y', '1+#ppt_h/2', '#ppt_y')],
  },
  wipe: { presetID: 22, presetClass: 'entr', presetSubtype: 1, behaviors: [show, filter('in', 'wipe(up)')] },
  wipeDown: { presetID: 22, presetClass: 'entr', presetSubtype: 4, behaviors: [show, filter('in', 'wipe(down)')] },
  splitIn: { presetID: 16, presetClass: 'entr', presetSubtype: 21, behaviors: [show, filter('in', 'split(inHorizontal)')] },
  bounce: {
    presetID: 26,
    presetClass: 'entr',
    behaviors: [
      show,
      keyframes('ppt_y', [
        [0, '#ppt_y-0.25'],
        [55_000, '#ppt_y'],
        [70_000, '#ppt_y-0.08'],
        [85_000, '#ppt_y'],
        [92_000, '#ppt_y-0.03'],
        [100_000, '#ppt_y'],
      ]),
    ],
  },
  flipIn: { presetID: 30, presetClass: 'entr', behaviors: [show, filter('in', 'fade'), scale([0, 100_000], [100_000, 100_000])] },
  zoom: { presetID: 23, presetClass: 'entr', presetSubtype: 16, behaviors: [show, scale([0, 0], [100_000, 100_000])] },
  pulse: { presetID: 26, presetClass: 'emph', behaviors: [pulse] },
  spin: { presetID: 8, presetClass: 'emph', behaviors: [turn(21_600_000)] },
  grow: { presetID: 6, presetClass: 'emph', behaviors: [effect => scaleBy(150_000, effect, { dur: effect.durationMs })] },
  teeter: {
    presetID: 32,
    presetClass: 'emph',
    behaviors: [
      keyframes('ppt_r', [
        [0, '#ppt_r'],
        [12_500, '#ppt_r-9'],
        [37_500, '#ppt_r+9'],
        [62_500, '#ppt_r-6'],
        [87_500, '#ppt_r+3'],
        [100_000, '#ppt_r'],
      ]),
    ],
  },
  disappear: { presetID: 1, presetClass: 'exit', behaviors: [hide] },
  fadeOut: { presetID: 10, presetClass: 'exit', behaviors: [filter('out', 'fade'), hideAtEnd] },
  flyOut: {
    presetID: 2,
    presetClass: 'exit',
    presetSubtype: 4,
    behaviors: [move('ppt_x', '#ppt_x', '#ppt_x'), move('ppt_y', '#ppt_y', '1+#ppt_h/2'), hideAtEnd],
  },
  wipeOut: { presetID: 22, presetClass: 'exit', presetSubtype: 1, behaviors: [filter('out', 'wipe(down)'), hideAtEnd] },
  shrink: { presetID: 30, presetClass: 'exit', behaviors: [scale([100_000, 100_000], [1000, 1000]), turn(-5_400_000), hideAtEnd] },
  zoomOut: { presetID: 23, presetClass: 'exit', presetSubtype: 16, behaviors: [scale([100_000, 100_000], [1000, 1000]), hideAtEnd] },
  motionPath: { presetID: 0, presetClass: 'path', behaviors: [motion] },
} satisfies Record<string, Effect>

/**
 * Comes from the table, so a new entry there is at once part of the type and of the list below.
 */
export type AnimationEffect = keyof typeof EFFECTS

export const ANIM_EFFECTS = Object.keys(EFFECTS) as AnimationEffect[]

/** What other programs have beyond these reads as the plainest effect of its class. Only wipes differ by their subtype. */
export function effectFromPreset(presetClass: string, presetId: number, subtype: number): AnimationEffect {
  if (presetClass === 'path') return 'motionPath'
  // The number alone is not enough: 26 is `bounce` as an entrance and `pulse` as an emphasis.
  const sameId = ANIM_EFFECTS.filter(name => EFFECTS[name].presetClass === presetClass && EFFECTS[name].presetID === presetId)
  // Entrance 22 with subtype 4 is `wipeDown`. With subtype 8 nothing fits exactly, and `wipe` is
  // taken as the first of that number.
  const exact = sameId.find(name => subtypeOf(EFFECTS[name]) === subtype)
  return exact ?? sameId[0] ?? (presetClass === 'exit' ? 'fadeOut' : presetClass === 'emph' ? 'pulse' : 'fade')
}

export function subtypeOf({ presetSubtype = 0 }: Effect): number {
  return presetSubtype
}

/**
 * A set has no course, so its own duration is a bare 1 ms and `hold` keeps the value afterwards.
 * The delay counts from the start of the effect.
 */
function setVisibility(value: 'visible' | 'hidden', delayOf: (durationMs: number) => number): Behavior {
  return effect => {
    const start = element('p:stCondLst', {}, element('p:cond', { delay: delayOf(effect.durationMs) }))
    const timing = element('p:cTn', { id: effect.nextId(), dur: 1, fill: 'hold' }, start)
    return element('p:set', {}, behavior(effect, timing, ['style.visibility']) + element('p:to', {}, element('p:strVal', { val: value })))
  }
}

/**
 * Unlike the other behaviours this one holds nothing at its end. An entrance is fully visible by
 * then, and the exits add `hideAtEnd` to stay hidden.
 */
function filter(transition: 'in' | 'out', name: string): Behavior {
  return effect => {
    const timing = element('p:cTn', { id: effect.nextId(), dur: effect.durationMs })
    return element('p:animEffect', { transition, filter: name }, behavior(effect, timing))
  }
}

function move(attribute: string, from: string, to: string): Behavior {
  return keyframes(attribute, [
    [0, from],
    [100_000, to],
  ])
}

/** Formulas at thousandths of a percent of the duration. */
function keyframes(attribute: string, frames: readonly (readonly [time: number, formula: string])[]): Behavior {
  // The frames are the same for every shape and are written once. Only the part with ids and
  // target is made per effect. A frame at 55_000 stands at 55%, which is 275 ms of 500.
  const values = frames.map(([tm, val]) => element('p:tav', { tm }, element('p:val', {}, element('p:strVal', { val }))))
  return effect =>
    element(
      'p:anim',
      { calcmode: 'lin', valueType: 'num' },
      behavior(effect, held(effect), [attribute], { additive: 'base' }) + element('p:tavLst', {}, values.join('')),
    )
}

/**
 * In thousandths of a percent: 100_000 is full size and 1000 is one percent.
 */
type Scale = readonly [x: number, y: number]

function scale(from: Scale, to: Scale): Behavior {
  const size = (name: string, [x, y]: Scale): string => element(name, { x, y })
  return effect => element('p:animScale', {}, behavior(effect, held(effect)) + size('p:from', from) + size('p:to', to))
}

/**
 * Grows relative to the present size, where `scale` states both ends. The timing comes from the
 * caller because `pulse` also has to run backwards.
 */
function scaleBy(size: number, effect: Behaviors, timing: Record<string, number>): string {
  const node = element('p:cTn', { id: effect.nextId(), ...timing, fill: 'hold' })
  return element('p:animScale', {}, behavior(effect, node) + element('p:by', { x: size, y: size }))
}

/** There and back, so each way takes half of the time. */
function pulse(effect: Behaviors): string {
  // With `autoRev` the way back is played on top of `dur`: 500 ms become 250 each way. The size
  // peaks at 106%.
  return scaleBy(106_000, effect, { dur: Math.max(1, Math.round(effect.durationMs / 2)), autoRev: 1 })
}

/**
 * Angles are in 60,000ths of a degree: 21_600_000 is one full turn, and -5_400_000 a quarter turn
 * back.
 */
function turn(by: number): Behavior {
  return effect => element('p:animRot', { by }, behavior(effect, held(effect), ['r']))
}

function motion(effect: Behaviors): string {
  // An empty or blank path counts as none and falls back to the default.
  const path = effect.motionPath?.trim() || DEFAULT_MOTION_PATH
  // The path is closed with an `E` unless one is there in either case: `M 0 0 L 1 1` becomes `M 0
  // 0 L 1 1 E`.
  const attributes = { origin: 'layout', path: /(?:^|\s)E$/i.test(path) ? path : `${path} E`, pathEditMode: 'relative' }
  return element('p:animMotion', attributes, behavior(effect, held(effect), ['ppt_x', 'ppt_y']))
}

/**
 * Keeps the last value once the time is over. Each call uses up an id, so its text must not be
 * shared between two nodes.
 */
function held({ nextId, durationMs }: Behaviors): string {
  return element('p:cTn', { id: nextId(), dur: durationMs, fill: 'hold' })
}

/**
 * The part that all behaviours have in common, in the order that the format asks for: timing,
 * target, attribute names. Paragraph 0 is a real target, hence the comparison with undefined.
 * Start and end of the range are the same, as one effect is for one paragraph.
 */
function behavior({ spid, paragraph }: Behaviors, timing: string, attributes: string[] = [], settings = {}): string {
  const text = paragraph === undefined ? '' : element('p:txEl', {}, element('p:pRg', { st: paragraph, end: paragraph }))
  const target = element('p:tgtEl', {}, element('p:spTgt', { spid }, text))
  const names = attributes.map(name => `<p:attrName>${name}</p:attrName>`).join('')
  return element('p:cBhvr', settings, timing + target + (names && element('p:attrNameLst', {}, names)))
}

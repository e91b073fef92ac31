// The labels at the points of a chart.

import { at, attr, findChildren, flagAttr, has, isSet, stated, valOf, type XNode } from '../../office-graphics/xml'
import { present } from '../../../common'
import type { ChartLabels, ChartModel, LabelPlace, PointLabelPlace } from '../model'
import { fillColorIn, type ChartTheme } from './colors'
import { pointCount } from './points'
import { defaultRunProperties, pointSize, textColor, titleLook } from './texts'

/**
 * The position of a label is looked up in this list and the next. As 'ctr' stands in both, it
 * fills dataLabelPlace as well as pointLabelPlace, while 'l' fills only the latter.
 */
const PLACES: readonly LabelPlace[] = ['ctr', 'inBase', 'inEnd', 'outEnd']
const POINT_PLACES: readonly PointLabelPlace[] = ['l', 'r', 't', 'b', 'ctr']
const SHOWN = ['c:showVal', 'c:showPercent', 'c:showSerName', 'c:showCatName']

/**
 * The labels of a plot or a series, as they are seen. Where each point has one of its own, nobody sees those of the series: the
 * first point tells what they are like.
 */
export function seenLabels(owner: XNode): XNode | undefined {
  const labels = stated(owner, 'c:dLbls')
  // Labels with words of their own tell nothing about the series and do not count. With five
  // points, five plain labels let the first speak for the series; four leave it to c:dLbls itself.
  const own = findChildren(labels ?? {}, 'c:dLbl').filter(label => saysWhatItShows(label) && !has(label, 'c:tx'))
  // The check for an empty list matters: a series without a point count has 0 points, and 0 >= 0
  // would give undefined in place of its labels.
  return own.length > 0 && own.length >= pointCount(owner) ? own[0] : labels
}

/**
 * Asks whether one of the elements is there, whatever its value: a label that switches the value
 * off says something, too. Whether anything is switched on is for showsLabels.
 */
export function saysWhatItShows(label: XNode): boolean {
  return SHOWN.some(name => has(label, name))
}

export function showsLabels(labels: XNode): boolean {
  return !isSet(labels, 'c:delete') && SHOWN.some(name => isSet(labels, name))
}

/** Plots and series may each have labels: the first that shows any decides for the chart. */
export function readLabels(plots: readonly XNode[], theme: ChartTheme | undefined): Partial<ChartModel> {
  // Each plot comes before its own series, so labels shown by a plot win over those of its series.
  const owners = plots.flatMap(plot => [plot, ...findChildren(plot, 'c:ser')])
  const labels = owners.flatMap(owner => labelsOf(owner, theme) ?? [])
  // Format and size may still come from a later owner, even from one that shows nothing, if this
  // one names none. Bold holds as soon as one owner is bold.
  const first = labels.find(({ isShown }) => isShown)
  if (!first) return {}
  return {
    dataLabels: true,
    ...lookOf(first),
    dataLabelFmt: first.format ?? labels.find(({ format }) => format)?.format,
    dataLabelPt: first.sizePt ?? labels.find(({ sizePt }) => sizePt)?.sizePt,
    dataLabelBold: labels.some(({ isBold }) => isBold) || undefined,
    pointLabelPlace: labels.find(({ isShown, pointPlace }) => isShown && pointPlace)?.pointPlace,
  }
}

/** Nothing where they are like those of the chart. */
export function ownLabels(labels: XNode, chart: ChartLabels, theme: ChartTheme | undefined): ChartLabels | undefined {
  return unlessLike(lookOf(settingsOf(labels, theme)), chart)
}

/** What the label of a point does not say is as in those of its series. Nothing where all is. */
export function ownLabel(label: XNode, series: XNode, theme: ChartTheme | undefined): ChartLabels | undefined {
  const usual = lookOf(settingsOf(series, theme))
  const own = lookOf(settingsOf(label, theme))
  // titleLook also asks the first run and its paragraph, where settingsOf knows only the c:txPr of
  // the label.
  const { sizePt, bold, properties } = titleLook(label)
  // The flags are taken as a set: a label that has even one of them no longer inherits the others.
  const shown = saysWhatItShows(label) ? own : usual
  // A stated value beats the usual one even when it switches something off: bold set to false
  // under a bold series ends as undefined, which unlessLike sees as a difference. In the same way
  // c:spPr without a readable fill stops the series' fill from being taken over.
  const look: ChartLabels = {
    ...shown,
    dataLabelPt: sizePt ?? usual.dataLabelPt,
    dataLabelBold: (bold ?? usual.dataLabelBold) || undefined,
    dataLabelColor: textColor(properties ?? {}, theme) ?? usual.dataLabelColor,
    dataLabelFill: own.dataLabelFill ?? (has(label, 'c:spPr') ? undefined : usual.dataLabelFill),
    dataLabelPlace: own.dataLabelPlace ?? usual.dataLabelPlace,
    pointLabelPlace: own.pointLabelPlace ?? usual.pointLabelPlace,
  }
  return unlessLike(look, usual)
}

function unlessLike(own: ChartLabels, other: ChartLabels): ChartLabels | undefined {
  // Walks the fields of the first look only. This suffices because lookOf writes each field,
  // undefined ones included, so a field that only the other one sets is noticed. Values are
  // compared by identity.
  const isOther = Object.entries(own).some(([field, value]) => other[field as keyof ChartLabels] !== value)
  return isOther ? present(own) : undefined
}

/**
 * Value and share together give dataLabelAddsPct, a share alone gives dataLabelsPct, and neither
 * gives dataLabelNoValue, even if names are shown. False becomes undefined, so that what is off
 * equals what is missing when looks are compared.
 */
function lookOf(labels: ReturnType<typeof settingsOf>): ChartLabels {
  const { showsValue, showsPercent, showsSeries, showsCategory } = labels
  return {
    dataLabelsPct: (showsPercent && !showsValue) || undefined,
    dataLabelAddsPct: (showsPercent && showsValue) || undefined,
    dataLabelSerName: showsSeries || undefined,
    dataLabelCatName: showsCategory || undefined,
    dataLabelNoValue: (!showsValue && !showsPercent) || undefined,
    dataLabelPt: labels.sizePt,
    dataLabelBold: labels.isBold || undefined,
    dataLabelColor: labels.color,
    dataLabelFill: labels.fill,
    dataLabelPlace: labels.place,
    pointLabelPlace: labels.pointPlace,
  }
}

/**
 * Deleted labels count as none here, so they lend the chart neither format nor size.
 */
function labelsOf(owner: XNode, theme: ChartTheme | undefined) {
  const labels = seenLabels(owner)
  return labels && !isSet(labels, 'c:delete') ? settingsOf(labels, theme) : undefined
}

function settingsOf(labels: XNode, theme: ChartTheme | undefined) {
  const format = attr(at(labels, 'c:numFmt'), 'formatCode')
  const text = defaultRunProperties(labels)
  const shown = {
    showsValue: isSet(labels, 'c:showVal'),
    showsPercent: isSet(labels, 'c:showPercent'),
    showsSeries: isSet(labels, 'c:showSerName'),
    showsCategory: isSet(labels, 'c:showCatName'),
  }
  return {
    ...shown,
    isShown: Object.values(shown).includes(true),
    format: format && format !== 'General' ? format : undefined,
    sizePt: pointSize(text),
    place: PLACES.find(place => place === valOf(labels, 'c:dLblPos')),
    pointPlace: POINT_PLACES.find(place => place === valOf(labels, 'c:dLblPos')),
    isBold: flagAttr(text, 'b') ?? false,
    color: textColor(text, theme),
    fill: fillColorIn(at(labels, 'c:spPr'), theme),
  }
}

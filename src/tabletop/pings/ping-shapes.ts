import { type PingColor, pingColors } from '#contract/maps/map-ping.ts'
import { capitalized } from '#model/base/text.ts'
import type { Choice } from '#ui/controls/select.tsx'

/** Each colour has a shape of its own, so that nobody needs the colours. As an SVG path in a box of 24. */
export const pingShapes: Readonly<Record<PingColor, { shape: string; fill: string; path: string }>> = {
  red: { shape: 'circle', fill: '#e9424f', path: 'M21 12a9 9 0 1 1-18 0 9 9 0 0 1 18 0z' },
  amber: { shape: 'square', fill: '#ffb624', path: 'M4 4h16v16H4z' },
  green: { shape: 'triangle', fill: '#2aca78', path: 'M12 2.5L22 20.5H2z' },
  blue: { shape: 'diamond', fill: '#349bff', path: 'M12 1.5L22.5 12 12 22.5 1.5 12z' },
  violet: {
    shape: 'star',
    fill: '#b66cff',
    path: 'M12 1.5L15 8.6 22.6 9.2 16.8 14.2 18.6 21.6 12 17.6 5.4 21.6 7.2 14.2 1.4 9.2 9 8.6z',
  },
}

/** "Blue diamond". */
export const pingName = (color: PingColor) => `${capitalized(color)} ${pingShapes[color].shape}`

export const pingChoices: readonly Choice<PingColor>[] = pingColors.map((value) => ({
  value,
  label: `${capitalized(value)} (${pingShapes[value].shape})`,
}))

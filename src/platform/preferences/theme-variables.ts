/*
 * Derives the colours of the page from a look's appearance, accent and ground. Surfaces and lines
 * are mixed first, because the colours that stand on them are then raised until they contrast with
 * those surfaces. The two looks with scenery bring some fixed colours of their own, found by
 * matchFantasyTheme. The result is also written out in the style sheet for these two, so a change
 * here has to be made there as well.
 */
import { contrast, mixColors, raiseContrast } from './colours.ts'
import { type Look, matchFantasyTheme } from './theme-presets.ts'

const [white, black] = ['#ffffff', '#000000']
const positive = '#7d9a6a'
const negative = '#c46a62'
const danger = '#9a3044'
const paperSelect = '#1e5e96'

/** The colour roles of a look, by the names that the style sheet reads. */
export function themeVariables(look: Look): Record<`--${string}`, string> {
  const { accent, ground } = look
  const isDark = look.appearance === 'dark'
  const isFantasy = matchFantasyTheme(look) !== undefined
  const pick = <T>(dark: T, light: T) => (isDark ? dark : light)

  const elevated = isFantasy
    ? pick('#3b3227', '#edddba')
    : pick(mixColors(ground, white, 0.08), mixColors(ground, black, 0.045))
  // Surfaces go from the ground towards white in a dark look and towards black in a light one,
  // `subtle` further than a mixed `elevated`.
  const subtle = pick(mixColors(ground, white, 0.14), mixColors(ground, black, 0.07))
  const border = mixColors(ground, accent, pick(0.42, 0.34))
  const fg = isFantasy ? pick('#eee0c4', '#382719') : pick('#f6f1e6', '#1c1422')
  const muted = isFantasy ? pick('#bdab8e', '#60462f') : mixColors(fg, ground, 0.34)
  // Paper is light in both appearances and doesn't depend on the ground. Of the look's own
  // colours, only the accent reaches it, through its lines and leads.
  const paper = pick('#f7f1e4', '#fffaf3')
  const paperSunk = mixColors(paper, black, pick(0.045, 0.03))
  const paperLine = mixColors(paper, accent, 0.38)

  // A colour may stand on any of the three surfaces, so it is raised against them together. 4.5 is
  // for text; the rules below pass 3.
  const onBoard = (color: string, least = 4.5) => raiseContrast(color, [ground, elevated, subtle], least)
  const onPaper = (color: string, least = 4.5) => raiseContrast(color, [paper, paperSunk], least)
  return {
    '--color-bg': ground,
    '--color-elevated': elevated,
    '--color-subtle': subtle,
    '--color-border': border,
    '--color-lead': onBoard(accent),
    '--color-fg': fg,
    '--color-muted': muted,
    '--color-faint': isFantasy ? muted : mixColors(fg, ground, 0.32),
    '--color-accent': accent,
    '--color-paper': paper,
    '--color-paper-sunk': paperSunk,
    '--color-paper-line': paperLine,
    '--color-ink': '#1a1422',
    '--color-paper-muted': '#5e564c',
    '--color-danger': danger,
    '--color-positive': onBoard(positive),
    '--color-negative': onBoard(negative),
    '--color-select': pick('#4d8fe0', paperSelect),

    '--color-rule': onBoard(border, 3),
    '--color-danger-text': onBoard(danger),
    '--color-danger-rule': onBoard(danger, 3),
    '--color-on-danger': [fg, paper].find((color) => contrast(color, danger) >= 4.5) ?? white,
    '--color-paper-rule': onPaper(paperLine, 3),
    '--color-paper-lead': onPaper(accent),
    '--color-paper-positive': onPaper(positive),
    '--color-paper-negative': onPaper(negative),
    '--color-paper-select': paperSelect,
    '--color-mark-strength': pick('42%', '30%'),
  }
}

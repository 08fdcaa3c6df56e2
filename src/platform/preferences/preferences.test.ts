/*
 * Checks that whatever a device stored is read as usable preferences, that two windows over one
 * storage keep each other's changes, and that the preset looks are readable and agree with the
 * style sheet. The store holds its state in the module, so a second window is played by importing
 * it again after forgetModules, with the same stubbed localStorage and window. The looks are
 * tested through the colours that themeVariables makes of them.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { forgetModules } from '../testing/forget-modules.ts'
import { MemoryStorage } from '../testing/memory-storage.ts'
import { contrast } from './colours.ts'
import { normalizePreferences } from './preferences.ts'
import { fantasyThemes, themePresets } from './theme-presets.ts'
import { themeVariables } from './theme-variables.ts'

// Each row has what was stored and the fields it must give. Limits come before rounding: 30.6 is
// held at 24, while 4.5 lies within 4 to 24 and rounds up to 5. null counts as the number 0, but
// 'loud' is no number and gets the default.
test.each([
  [{ soundVolume: 3 }, { soundVolume: 1 }],
  [{ soundVolume: '0.5' }, { soundVolume: 0.5 }],
  [{ soundVolume: null }, { soundVolume: 0 }],
  [{ soundVolume: 'loud' }, { soundVolume: 0.35 }],
  [{ ledgerRows: 30.6 }, { ledgerRows: 24 }],
  [
    { ledgerRows: 4.5, readScale: 2.5 },
    { ledgerRows: 5, readScale: 3 },
  ],
  [{ accent: '#ABCDEF' }, { accent: '#abcdef' }],
  [
    { accent: '#abc', diceColor: 'Ivory' },
    { accent: '#d4ac67', diceColor: 'ivory' },
  ],
  [{ showDollars: false }, { showDollars: false, dollarsChosen: true }],
  ['nonsense', { appearance: 'dark', dollarsChosen: false }],
])('%j is read as %j', (stored, read) => expect(normalizePreferences(stored)).toMatchObject(read))

describe('two windows', () => {
  beforeEach(() => {
    forgetModules()
    vi.stubGlobal('localStorage', new MemoryStorage())
    vi.stubGlobal('window', new EventTarget())
    return () => vi.unstubAllGlobals()
  })

  test('change different things without undoing each other', async () => {
    const one = await import('./preferences-store.ts')
    // From here on this window holds a copy with 8 rows. Its setPrefs below has to start from the
    // storage, or it would write that 8 over the other window's 12.
    one.readPreferences()
    forgetModules()
    const other = await import('./preferences-store.ts')
    other.setPrefs({ ledgerRows: 12 })
    one.setPrefs({ appearance: 'light' })
    expect(one.readPreferences()).toMatchObject({ ledgerRows: 12, appearance: 'light' })
    // Both stores listen on the stubbed window and drop their copies. Without the event, `other`
    // would still answer with the dark appearance it had when it wrote.
    window.dispatchEvent(Object.assign(new Event('storage'), { key: 'velto.prefs.v1' }))
    expect(other.readPreferences()).toEqual(one.readPreferences())
  })
})

describe.each(themePresets.map((look) => [look.label, look] as const))('%s', (_, look) => {
  const colours = themeVariables(look)
  const of = (name: string) => colours[`--color-${name}`] ?? ''

  test('can be read, on the board and on paper', () => {
    const board = ['bg', 'elevated', 'subtle']
    const paper = ['paper', 'paper-sunk']
    const pairs = [
      ...board.flatMap((ground) =>
        ['fg', 'muted', 'lead', 'positive', 'negative', 'danger-text'].map((text) => [text, ground]),
      ),
      ...paper.flatMap((ground) => ['ink', 'paper-muted', 'paper-lead', 'danger'].map((text) => [text, ground])),
      ['on-danger', 'danger'],
    ]
    // Text needs a ratio of 4.5, as WCAG AA asks, and a rule, which is no text, needs 3.
    // Collecting the poor pairs shows each of them in the failure.
    const poor = pairs.filter(([text = '', ground = '']) => contrast(of(text), of(ground)) < 4.5)
    expect(poor).toEqual([])
    for (const ground of board) expect(contrast(of('rule'), of(ground))).toBeGreaterThanOrEqual(3)
  })
})

// The style sheet paints the page before any script runs: it must not look different afterwards.
test.each(Object.values(fantasyThemes))('$label looks the same before the first script', (look) => {
  const sheet = readFileSync(new URL('../../ui/styles/tokens.css', import.meta.url), 'utf8')
  // Reads from the theme's selector to the next closing brace, so the rule can't have a block
  // nested in it. A variable that is missing, extra or written differently fails the comparison.
  const rule = sheet.slice(sheet.indexOf(`[data-fantasy-theme='${look.id}']`))
  const written = Object.fromEntries(
    [...rule.slice(0, rule.indexOf('}')).matchAll(/(--[\w-]+): ([^;]+);/g)].map(([, name, value]) => [name, value]),
  )
  expect(written).toEqual(themeVariables(look))
})

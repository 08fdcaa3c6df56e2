/**
 * Lists the looks that can be picked and finds out whether a look is one of the two with scenery.
 * A look is only an appearance and two colours, so matchFantasyTheme compares these and needs no
 * id.
 */
export type Appearance = 'light' | 'dark'

/** What the user chooses of a look; everything else follows from it. */
export interface Look {
  appearance: Appearance
  accent: string
  ground: string
}

export const defaultAccent = '#d4ac67'
export const defaultGround = '#26221e'

/**
 * The first two places matter: fantasyThemes takes its light theme from the first and its dark one
 * from the second. `as const` keeps the exact ids and colours as types, while `satisfies` still
 * checks their form.
 */
export const themePresets = [
  {
    id: 'adventurers-ledger',
    label: 'Adventurer’s Ledger',
    appearance: 'light',
    accent: '#7c3224',
    ground: '#dfcca2',
  },
  {
    id: 'ironbound-dragon',
    label: 'Ironbound Dragon',
    appearance: 'dark',
    accent: defaultAccent,
    ground: defaultGround,
  },
  { id: 'glass', label: 'Glass', appearance: 'dark', accent: '#e0a04a', ground: '#10182c' },
  { id: 'ink', label: 'Ink', appearance: 'dark', accent: '#c4a574', ground: '#14120e' },
  { id: 'grove', label: 'Grove', appearance: 'dark', accent: '#7dcea0', ground: '#10241c' },
  { id: 'wine', label: 'Wine', appearance: 'dark', accent: '#e07a8a', ground: '#2a1218' },
  { id: 'day', label: 'Day', appearance: 'light', accent: '#8d2436', ground: '#f6f1e6' },
  { id: 'ledger', label: 'Ledger', appearance: 'light', accent: '#8a5a12', ground: '#f3ead7' },
] as const satisfies readonly ({ id: string; label: string } & Look)[]

/** The look with scenery that each appearance has. */
export const fantasyThemes = { light: themePresets[0], dark: themePresets[1] } as const

type FantasyTheme = (typeof fantasyThemes)[Appearance]

export function matchFantasyTheme({ appearance, accent, ground }: Look): FantasyTheme | undefined {
  // Compares with the theme of the same appearance alone: the dark theme's colours in a light look
  // match nothing. Only the look's side is lowered, so the presets have to be written in lower
  // case.
  const theme = fantasyThemes[appearance]
  const isSame = accent.toLowerCase() === theme.accent && ground.toLowerCase() === theme.ground
  return isSame ? theme : undefined
}

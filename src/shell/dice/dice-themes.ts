/** The colours that dice come in; the first are those of a new device. */
export const diceColorThemes = [
  { id: 'ivory', name: 'Ivory', background: '#f3ead7', foreground: '#2b2118', outline: '#f3ead7' },
  { id: 'obsidian', name: 'Obsidian', background: '#1d1d22', foreground: '#e9d8a6', outline: '#1d1d22' },
  { id: 'crimson', name: 'Crimson', background: '#8e1b24', foreground: '#fbe9d0', outline: '#5c0f15' },
  { id: 'sapphire', name: 'Sapphire', background: '#1f4e8c', foreground: '#f4f1e8', outline: '#12305a' },
  { id: 'emerald', name: 'Emerald', background: '#1e6b46', foreground: '#f6efd9', outline: '#114029' },
  { id: 'gold', name: 'Gold', background: '#c99a2e', foreground: '#2a1b05', outline: '#8a6514' },
  { id: 'amethyst', name: 'Amethyst', background: '#5b3a8c', foreground: '#f3ecff', outline: '#3a2360' },
] as const

/** What the roller needs to colour its dice. */
interface DiceColorset {
  name: string
  foreground: string
  background: string
  outline: string
  texture: 'none'
  material: 'plastic'
}

/**
 * An id that no theme carries gets the first entry, so reordering the list changes what such an id
 * looks like. `createDiceRoller` asks for a set when the box is built and again before each throw,
 * so a changed colour shows from the next throw on.
 */
export function diceColorset(themeId: string): DiceColorset {
  const { id, foreground, background, outline } =
    diceColorThemes.find((theme) => theme.id === themeId) ?? diceColorThemes[0]
  // The id goes into the name, so two themes never share one: `gold` gives `coinreckoner-gold`.
  // Texture and material are the same for all.
  return { name: `coinreckoner-${id}`, foreground, background, outline, texture: 'none', material: 'plastic' }
}

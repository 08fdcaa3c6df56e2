export type PaletteGroup = 'Actions' | 'Screens' | 'Records'

/** Something that the palette finds and opens. */
export interface PaletteEntry {
  id: string
  group: PaletteGroup
  label: string
  /** Stands small beside the label. */
  hint: string
  href: string
  /** What else people call it, separated by commas. */
  called?: string
  /** Further words that find it. */
  keywords?: string
  /** When it was written, for what grows each evening: it stands behind all that answers as well, the latest first. */
  at?: number
  /** Opens what lies over every screen. The DM stays where they are: another screen would close it again. */
  opens?: () => void
}

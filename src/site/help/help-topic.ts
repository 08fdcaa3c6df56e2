export interface HelpGroup {
  /** An anchor, as the topics' ids are: addresses and the tour of the features lead there. */
  id: string
  title: string
  topics: readonly HelpTopic[]
}

export interface HelpTopic {
  id: string
  title: string
  /** What people call it when they look for it, separated by commas. */
  called?: string
  /** Whom it concerns, where that isn't everybody. */
  audience?: string
  /** Names of buttons, menus and fields stand in “quotes”, and a test looks for each of them on the screens. */
  paragraphs: readonly string[]
  links: readonly (readonly [label: string, href: string])[]
  email?: string | undefined
}

/** Whose memory of views this is. */
export interface ViewScope {
  /** Another one for each account, campaign, room, role and set of characters. */
  readonly key: string
  /** A guest's memory ends with the page. */
  readonly ephemeral: boolean
}

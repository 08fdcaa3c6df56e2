/** What a shared campaign is called that nobody gave a name: its code tells it from others. */
export function sharedCampaignLabel(code: string): string {
  return code ? `Shared campaign · ${code}` : 'Shared campaign'
}

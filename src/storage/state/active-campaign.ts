/** The database of the campaign that is open in this window. */
export function campaignDatabaseName(): string {
  return 'velto'
}

/** The campaign that is open in this window. */
export function getActiveCampaignId(): string {
  return 'main'
}

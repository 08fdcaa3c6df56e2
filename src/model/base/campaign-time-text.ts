/** "Campaign day 1, 09:20": a moment of the campaign's own time, counted in minutes from the start of day 0. */
export function formatCampaignMinute(minute: number): string {
  return `Campaign day ${Math.floor(minute / 1440)}, ${timeOfDay(minute)}`
}

/** "09:20". */
export function timeOfDay(minute: number): string {
  return [Math.floor((minute % 1440) / 60), minute % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

/** "Day 12, 01:15". */
export function campaignTimeLabel(day: number, minute = 0): string {
  return `Day ${day}, ${timeOfDay(minute)}`
}

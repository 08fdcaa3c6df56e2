/** What passes between the DM's device and a player's own; seldom needed, so it loads when it is. */
export { readCampaign } from '#storage/db/change-table.ts'
export { readPlayerDevice } from '#storage/player-link/read-player-device.ts'
export { buildActivityReport } from '#storage/player-link/activity-report.ts'
export { approveActivityReport } from '#storage/player-link/approve-activity-report.ts'
export { openPlayerFile } from '#storage/player-link/open-player-file.ts'
export { notAPlayerFile, parsePlayerFile } from '#storage/player-link/parse-player-file.ts'
export { decodePlayerLink, encodePlayerLink, playerLinkUrl } from '#storage/player-link/player-link-text.ts'

/** What is needed of a room wherever people play, in one piece of the program that is loaded once. */
export { copyWholeRoom, ensureHistoryForExport } from './full-history.ts'
export { approveInOneStep, queueDirectEdit, queueRoomCommand, sendWhatWaits } from './queue-command.ts'
export { requestCampaignRoll } from './request-campaign-roll.ts'
export { startRoomPolling } from './follow-room.ts'
export { loadRoomImage } from './inline-images.ts'
export { pollRoom, refreshRoom } from './refresh-room.ts'
export { sendCommandNow } from './submit.ts'
export { shareMaps } from './share-maps.ts'

/** What people do with a room beside playing in it: the hub's part of the client, loaded when it is needed. */
export { buildCampaignBackup, ensureHistoryForChange } from './full-history.ts'
export { goBackAsDm, goOnInRoom, joinRoom } from './join-room.ts'
export { disconnectRoom, disconnectWithRecovery, leaveRoom, leaveRoomOnline } from './leave-room.ts'
export {
  askIfLost,
  endSession,
  giveUpSessions,
  readRoomSize,
  renameSeat,
  resumePlay,
  seatAction,
  skipTurn,
  syncRoomName,
} from './manage-room.ts'
export {
  describePendingActions,
  discardPendingOnServer,
  exportPendingActions,
  importRecoveryFile,
} from './pending-actions.ts'
export { discardRecoveryCopy, exportRecoveryCopy, verifyLegacyRecoveries } from './recoveries.ts'
export { resumeAccountCampaign } from './resume-membership.ts'
export { isAccessEnded } from './refresh-room.ts'
export { setRoomMode } from './room-mode.ts'
export { saveMembershipLink } from './save-membership.ts'
export { endTurn, submitPending } from './send-pending.ts'
export { isRefusedByRoom } from './submit.ts'
export { leaveTestMode, resetTestMode, startTestMode } from './test-room.ts'

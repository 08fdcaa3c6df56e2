import { mapTokenClaim } from './claim-token.ts'
import { mapTokenFollow } from './follow-view.ts'
import { mapFog } from './fog.ts'
import { mapMoveRequest, mapMoveRequestReview, mapMoveRequestWithdraw } from './move-requests.ts'
import { mapGridSnap, mapTokenMove } from './move-tokens.ts'
import { mapRender, mapTabletop, tabletopSession } from './scene-settings.ts'
import { mapTemplate } from './template.ts'

/** What is done on maps while they are played on. */
export const tabletopCommands = [
  tabletopSession,
  mapTabletop,
  mapRender,
  mapFog,
  mapTemplate,
  mapTokenMove,
  mapTokenClaim,
  mapTokenFollow,
  mapGridSnap,
  mapMoveRequest,
  mapMoveRequestWithdraw,
  mapMoveRequestReview,
] as const

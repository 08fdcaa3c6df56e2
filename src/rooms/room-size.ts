/*
 * How large a shared campaign may grow. The server measures it.
 */

const label = (bytes: number) => `${bytes / 1_000_000} MB`

/** Without the pictures of maps and ended sessions; beyond it, the server saves only what makes it smaller. */
const roomSaveLimitBytes = 4_000_000
export const roomSaveLimitLabel = label(roomSaveLimitBytes)

/** With its ended sessions; beyond it, the DM is told to keep a copy. */
const largeCampaignNoticeBytes = 12_000_000
export const largeCampaignNoticeLabel = label(largeCampaignNoticeBytes)

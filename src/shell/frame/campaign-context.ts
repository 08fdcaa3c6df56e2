import { createContext } from 'react'

/** Whether this window has a campaign. Without one, a sheet or a room’s door shows, and no way into places that aren’t there. */
export const CampaignContext = createContext(true)

import { tellApart } from '#model/base/tell-apart.ts'
import { libraryCampaignName, type LibraryNames } from './campaign-names.ts'

/** Campaigns as a list has them: a copy is often called as the one that it was made from. */
export function campaignsToldApart(campaigns: readonly LibraryNames[]) {
  return tellApart(campaigns.map((each) => ({ id: each.code, name: libraryCampaignName(each), place: each.code })))
}

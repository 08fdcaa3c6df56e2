import { useMemo, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { placeServices, type PlaceServicesResult } from '#model/rules/here/place-services.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import type { Seat } from '#storage/device/seat.ts'

export interface Here {
  sheet: PlaceServicesResult
  /** Those with which the seat sees, and whose surroundings are shown. */
  groups: readonly string[]
  groupId: string | undefined
  chooseGroup: (groupId: string) => void
}

/** What there is to use where the party stands. */
export function useHere(table: CampaignTable, map: MapRecord, seat: Seat): Here {
  const [chosen, chooseGroup] = useState('')
  const groups = seatStandpoints(table, seat)
  const groupId = groups.find((id) => id === chosen) ?? groups[0]
  const sheet = useMemo(() => placeServices(table, seat, map, groupId), [table, seat, map, groupId])
  return { sheet, groups, groupId, chooseGroup }
}

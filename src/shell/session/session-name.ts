import { useRoomLink } from '#ledger/use-ledger.ts'
import { createStore, useStored } from '#platform/store.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

/** By campaign. They outlive the form, so that the DM can look something up before the evening begins. */
const typedNames = createStore<Readonly<Record<string, string>>>({})

/** The name that the DM typed for the next evening, wherever that was, else the usual one. */
export function useSessionName(usual: string): { name: string; setName: (next: string | undefined) => void } {
  const { code = '' } = useRoomLink()
  const campaign = `${getActiveCampaignId()} ${code}`
  return {
    name: useStored(typedNames)[campaign] ?? usual,
    setName: (next) => {
      const { [campaign]: _, ...others } = typedNames.read()
      typedNames.write(next === undefined ? others : { ...others, [campaign]: next })
    },
  }
}

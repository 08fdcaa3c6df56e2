import { useEffect, useEffectEvent, useState } from 'react'
import { draftKeeper, type KeptFields } from '#storage/device/kept-drafts.ts'
import { campaignDraftPlace } from '#storage/device/whose.ts'

/**
 * Keeps on the device what stands beside all forms, such as a message, and brings back what an earlier page left of it.
 * `fields` are undefined where nothing is to be kept, and else the same as long as nothing changes.
 */
export function useKeptFields(
  name: string,
  fields: KeptFields['is'] | undefined,
  bringBack: (left: KeptFields['is']) => void,
): void {
  const [keeper] = useState(() => draftKeeper(campaignDraftPlace(), name))
  const take = useEffectEvent(bringBack)
  useEffect(() => {
    void keeper.find().then((found) => found && take(found.is))
    const close = keeper.open()
    return () => {
      // Whoever gives up a form of the screen hasn't given up this.
      keeper.wait?.()
      close()
    }
  }, [keeper])
  useEffect(() => {
    if (fields) keeper.keep({}, fields)
    else keeper.forget()
  }, [keeper, fields])
}

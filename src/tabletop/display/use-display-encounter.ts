/*
 * Keeps a React view of encounters up to date in two ways. The first hook polls one encounter's
 * detail, asks again at once when workspace data changes, and turns each result or failure into a
 * detail or a message through one shared function. The second fetches the list once per opening
 * and keeps only the encounters whose code matches. Both hold their last answer in state.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { EncounterDetail, EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterDetailPoller, encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

interface Followed {
  id: string
  detail?: EncounterDetail | undefined
  message: string
}

/** Follows the chosen encounter while a display shows it or its choices are open. */
export function useDisplayEncounter(id: string, code: string, isWanted: () => boolean): Followed {
  const [followed, setFollowed] = useState<Followed>({ id: '', message: '' })
  // Reads the newest isWanted at each poll without being a dependency of the effect, so a new
  // function on each render doesn't restart the subscription.
  const isAsked = useEffectEvent(isWanted)
  useEffect(() => {
    if (id === '') return undefined
    const campaignId = getActiveCampaignId()
    const show = (detail: EncounterDetail | undefined, message: string) => {
      // The campaign is noted when the effect starts. A reply that arrives after a switch to
      // another campaign is dropped, since a changed campaign alone doesn't rerun this effect.
      if (campaignId !== getActiveCampaignId()) return
      setFollowed((last) => {
        const { detail: before } = last
        const isSame =
          last.id === id && before && before.revision === detail?.revision && before.status === detail.status
        // Handing back the same object lets React skip the update, so a poll that finds the same
        // revision, status and message redraws nothing.
        return isSame && last.message === message ? last : { id, detail, message }
      })
    }
    const stops = [
      subscribeWorkspaceEvents(({ kind }) => {
        if (kind === 'data') encounterDetailPoller.refresh(id)
      }),
      encounterDetailPoller.subscribe(id, {
        intervalMs: 2000,
        wanted: () => isAsked(),
        onResult: (detail) =>
          detail.code === code ? show(detail, '') : show(undefined, 'Choose an encounter from this campaign.'),
        onError: (error) => show(undefined, failureText(error, 'Encounter unavailable.')),
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [id, code])
  // Just after id changes, the state still holds the former encounter. An empty entry for the new
  // id stands in until its first result, so the old detail never appears under the new id.
  return followed.id === id ? followed : { id, message: '' }
}

interface Offered {
  encounters: readonly EncounterSummary[]
  note: string
}

/** The campaign's encounters, as they are when the choices open. */
export function useDisplayEncounters(isOpen: boolean, code: string): Offered {
  const [offered, setOffered] = useState<Offered>({ encounters: [], note: '' })
  useEffect(() => {
    if (!isOpen) return undefined
    return whileWanted(
      () => encounterRequest('encounters', { code }),
      ({ encounters }) =>
        setOffered({ encounters: encounters.filter((encounter) => encounter.code === code), note: '' }),
      (error) =>
        setOffered({
          encounters: [],
          note:
            code === 'device'
              ? failureText(error, 'Encounters unavailable.')
              : 'Online encounters are unavailable right now; showing encounters saved on this device.',
        }),
    )
  }, [isOpen, code])
  return offered
}

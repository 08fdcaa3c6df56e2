/*
 * Lists the player characters the ledger offers, each with a button that previews the campaign as
 * that character. A press records the preview on the device side under the character's name and
 * id, then moves to the home path. With no characters, a hint takes the place of the list.
 */
import { useRouter } from '@tanstack/react-router'
import { Eye } from 'lucide-react'
import { useEffect } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { playerCharacterChoices } from '#model/rules/characters/character-control.ts'
import { homePath } from '#shell/links/app-paths.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { startPlayerPreview } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'

/** Leads the DM to the campaign as one of its players finds it. */
export function PlayerPreviewPanel() {
  const router = useRouter()
  // No value from the ledger counts as an empty list, so the hint about adding a player character
  // also stands until there is one.
  const characters = useLedgerValue(playerCharacterChoices) ?? []
  // From the moment on in which the preview begins, this screen is closed to it.
  useEffect(() => void router.preloadRoute({ to: '/', search: { view: 'home' } }), [router])
  // Both steps run within reportFailure, which holds the message for when starting goes wrong. The
  // preview is set before the move, so home is reached with it already on.
  const preview = ({ id, name }: { id: string; name: string }) =>
    void reportFailure(() => {
      // The preview takes a list of purse ids, and here it is a list of one.
      startPlayerPreview({ name, purseIds: [id] })
      navigateTo(router, homePath)
    }, 'The preview could not start.')
  return (
    <section aria-labelledby="preview-as-player" className="grid gap-3">
      <h2 id="preview-as-player" className="subheading">
        Preview as a player
      </h2>
      {characters.length === 0 ? (
        <p className="small hint">Add a player character to preview what that player sees.</p>
      ) : (
        <>
          <p className="small hint">Read-only: nothing can be changed, saved or sent until you stop the preview.</p>
          {characters.map((character) => (
            <Button
              key={character.id}
              variant="secondary"
              className="justify-start py-2 text-left whitespace-normal wrap-anywhere"
              onClick={() => preview(character)}
            >
              <Eye className="ico" aria-hidden /> Preview as {character.name}
            </Button>
          ))}
        </>
      )}
    </section>
  )
}

/*
 * Draws an account's reusable character profiles next to the form that writes them, and carries a
 * profile onward to other places. The profiles come from the loaded library and one useProfileForm
 * state is shared, so pressing Edit in the list fills the ProfileForm above it. Adding to the
 * campaign, making a full sheet and deleting go through the account's run, while editing only
 * changes local form state. Reports go out through showStatus once the work before them has
 * succeeded.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { AccountCharacter } from '#contract/accounts/account-operations.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { sheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { Person } from '#ui/icons/person.tsx'
import type { PanelProps } from '../account-panels.tsx'
import './characters.css'
import { ProfileForm } from './profile-form.tsx'
import { useProfileForm } from './use-profile-form.ts'

/** Names, faces and notes that an account takes along from one campaign to the next. */
export function CharactersPanel({ library: { characters }, account }: PanelProps) {
  // Held here rather than inside ProfileForm, because the Edit buttons of the list must be able to
  // start it with another character.
  const form = useProfileForm(characters)
  const { busy, run, showStatus } = account
  // The key is asked for with the sheet's content and settled only after an answer. When the
  // request throws, settled is not reached, so the attempt still counts as open.
  const { keyFor, settled } = useRequestKey()
  /** The sheet that was made last, which its player goes to see next. */
  const [madeSheet, setMadeSheet] = useState<string>()

  // The transfer code is imported on the first press, so the panel itself loads without it. A
  // failed import or transfer rejects to run, and the message of success is not shown.
  async function addToCampaign(character: AccountCharacter) {
    await (await import('../copies/transfers.ts')).addAccountCharacter(character)
    showStatus(`${character.name} was added to your local campaign with an empty purse.`)
  }

  // Makes an independent sheet from a profile. The profile stays as it is, and the id in the
  // answer turns the link at the top from the list of characters into a link to this new sheet.
  async function createSheet({ name, description, portrait }: AccountCharacter) {
    // The profile's three fields come last so that they win over the blank ones. The profile's own
    // id is left out, since the sheet gets its id from the service.
    const sheet = { ...blankCharacterSheet(), name, description, portrait }
    const { id } = await accountRequest('sheets/save', { sheet, requestKey: keyFor(sheet) })
    settled()
    setMadeSheet(id)
    showStatus(`${name} now has a full character sheet. Open Character sheets & rolls to play.`)
  }

  // Doesn't go through run, as nothing is sent. An untouched form passes at once; a changed one
  // asks first, and a refusal leaves both the draft and the character being edited as they were.
  async function edit(character: AccountCharacter) {
    if (await form.mayDiscard('Discard unsaved profile changes?', 'You are about to edit another character.'))
      form.begin(character)
  }

  return (
    <div className="account-shelf">
      <section id="account-characters" className="account-shelf-head account-also">
        <div>
          <h2 className="subheading">Interactive character sheets</h2>
          <p className="small hint">
            Create a full character, assign a campaign, track HP and spells, and roll with your party.
          </p>
          <TextLink href="#account-reusable-profiles" hashScrollIntoView={false}>
            Reusable names, portraits &amp; notes
          </TextLink>
        </div>
        <AppLink href={madeSheet ? sheetHref(madeSheet) : '/characters'} className={buttonClass()}>
          Open character sheets &amp; rolls
        </AppLink>
      </section>
      <ProfileForm form={form} account={account} />
      <section id="account-reusable-profiles" className="account-shelf-list">
        <p className="caps hint">REUSABLE PROFILES</p>
        <h2 className="heading">My characters</h2>
        <p className="small hint">
          Reusable names, portraits and notes. Adding a profile creates a new character with no money or inventory, in
          your current local DM campaign.
        </p>
        {characters.length === 0 && <p className="account-nothing">No character profiles yet.</p>}
        <ul className="account-profiles">
          {characters.map((character) => (
            <li key={character.id}>
              <Person name={character.name} portrait={character.portrait} />
              <div>
                <h3 className="account-profile-name">{character.name}</h3>
                <p className="hint">{character.description}</p>
                <div className="account-profile-acts">
                  <Button variant="secondary" disabled={busy} onClick={() => void run(() => addToCampaign(character))}>
                    <Plus className="ico" aria-hidden />
                    Add to campaign
                  </Button>
                  <Button variant="ghost" disabled={busy} onClick={() => void run(() => createSheet(character))}>
                    Create full sheet from profile
                  </Button>
                  <Button variant="ghost" disabled={busy} onClick={() => void edit(character)}>
                    Edit
                  </Button>
                  <IconButton
                    label={`Delete character ${character.name}`}
                    disabled={busy}
                    onClick={() => void run(() => account.removeFromLibrary('character', character.id))}
                  >
                    <Trash2 className="ico" aria-hidden />
                  </IconButton>
                </div>
              </div>
            </li>
          ))}
        </ul>
      </section>
    </div>
  )
}

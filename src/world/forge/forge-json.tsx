/*
 * Lets the DM edit the forge's whole configuration as JSON beside the ordinary fields. Opening
 * takes a copy of the forge's draft as text and remembers the draft it came from; applying checks
 * the text, merges it with the present draft and closes the editor. The text is a draft of its
 * own, separate from the forge's, and changes the forge's draft only when it is applied.
 */
import { useState } from 'react'
import { attempt } from '#model/base/refusal.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import { type SmithProfile, smithProfileSchema } from '#model/records/smithing/smith-profile.ts'
import { type Draft, useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { mergedForge } from './use-forge-draft.ts'

/**
 * No text at all means that the editor is closed; an empty text is an open editor that somebody
 * cleared.
 */
const nothingWritten: { text?: string; from?: SmithProfile } = {}

/** The whole forge as text, for all that has no field of its own. */
export function useForgeJson(shopId: string, { draft, setDraft }: Draft<SmithProfile>) {
  const json = useDraft({ form: `forge/${shopId}/json`, subject: 'blacksmith services', stored: nothingWritten })
  // The base of the merge: what differs between it and the text is what was written by hand. If
  // steel is lowered to 16 elsewhere while the text is open, the base still holds the older
  // figure. Without an open text the present draft stands in.
  const { text, from = draft } = json.draft
  const [fault, setFault] = useState('')
  const close = () => {
    json.discard()
    setFault('')
  }
  /** What was written, on what the forge became since the text was opened. */
  const read = () =>
    (text !== undefined && mergedForge(from, readWrittenJson(smithProfileSchema, text), draft, 'mine')) || draft
  // Also handed out is read, which refuses a text that doesn't fit and returns the plain draft
  // when no text is open.
  return {
    text,
    fault,
    read,
    close,
    // Text and base must be taken from the same draft in one step, or the merge would count their
    // differences as edits. Writing later passes the text alone and leaves the base as it was.
    open: () => json.change({ text: JSON.stringify(draft, null, 2), from: draft }),
    write: (next: string) => json.change({ text: next }),
    apply: () => {
      const forge = attempt(read)
      // A text in place of a forge is the reason for the refusal. Returning here leaves the
      // forge's draft and the written text alone, so the writing can be corrected.
      if (typeof forge === 'string') return setFault(forge)
      setDraft(forge)
      close()
    },
  }
}

/** Parts, styles and designs are written here. */
export function ForgeJson({ json }: { json: ReturnType<typeof useForgeJson> }) {
  // Tested against undefined, so clearing the field doesn't close the editor.
  const { text, fault, open, write, apply, close } = json
  return (
    <Disclosure summary="Advanced parts, materials & item settings">
      <div className="grid gap-3">
        <p className="small hint">
          Edit the validated configuration to add weapons, armor, any component or style, material keys/quantities, base
          prices, labor, weight and approved effects. Existing orders retain their accepted settings. Keep this shop ID.
        </p>
        {text === undefined ? (
          <Button variant="secondary" className="justify-self-start" onClick={open}>
            Edit full forge configuration
          </Button>
        ) : (
          <>
            <LongTextField
              label="Full forge configuration JSON"
              rows={18}
              spellCheck={false}
              className="forge-json"
              value={text}
              onChange={write}
            />
            <ErrorLine>{fault}</ErrorLine>
            <div className="flex flex-wrap gap-2">
              <Button variant="secondary" onClick={apply}>
                Apply JSON to editor
              </Button>
              <Button variant="outline" onClick={close}>
                Discard JSON edits
              </Button>
            </div>
          </>
        )}
      </div>
    </Disclosure>
  )
}

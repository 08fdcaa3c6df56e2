import { rollRequestSchema } from '#model/records/characters/character-roll.ts'
import { counter, image } from '#model/records/fields.ts'
import { isShowable } from '#model/base/picture-size.ts'
import { z } from '#model/base/schema.ts'
import { testSetupFields } from '#model/rules/party/test-setup.ts'
import { keptAddress } from '../kept-address.ts'

/** What a page may send to the account service; the server refuses the rest with these sentences. */

const email = z
  .string()
  .overwrite(keptAddress)
  .max(254, 'An email address has at most 254 characters.')
  .pipe(z.email('Enter a valid email address.'))

const newPassword = z
  .string()
  .min(12, 'Use a password of at least 12 characters.')
  .max(128, 'Use a password of at most 128 characters.')

const largestPicture = 350_000

/** A picture that an account keeps, or an empty text for none. */
const portrait = z
  .union([image, z.literal('')])
  .refine(
    (text) => pictureBytes(text) <= largestPicture && isShowable(text),
    'Choose a PNG, JPEG or WebP below 350 KB.',
  )

/** The size of the file that a data address carries. */
function pictureBytes(dataAddress: string): number {
  const data = dataAddress.slice(dataAddress.indexOf(',') + 1)
  return (data.length / 4) * 3 - (data.match(/=+$/)?.[0].length ?? 0)
}

/** What the device was given when people signed in there: the wrong guesses of others don't hold it up. */
const deviceProofs = z.array(z.string().max(100)).max(50).optional()

export const lostAccountsInput = z.object({ ids: z.array(z.string().max(100)).min(1).max(200) })

export const signInInput = z.object({
  email,
  password: z.string().min(1, 'Enter your password.').max(128),
  deviceProofs,
})

export const signUpInput = z.object({
  email,
  password: newPassword,
  name: z.string().trim().min(1, 'Enter a display name.').max(60, 'A display name has at most 60 characters.'),
})

export const recoverInput = z.object({
  email,
  key: z.string().min(1).max(500),
  password: newPassword,
  deviceProofs,
})

const characterFields = z.object({
  name: z.string().trim().min(1, 'Enter a character name.').max(80),
  description: z.string().max(2000),
  portrait,
})

export const characterInput = characterFields.extend({
  id: z.string().max(150).optional(),
  /** Of a new one: a repeated request, whose answer may have been lost, saves the same character. */
  requestKey: rollRequestSchema.shape.requestKey.optional(),
  /** The character that was edited, whatever pictures were taken then: what another device has changed since stays. */
  before: characterFields.extend({ portrait: z.string() }).optional(),
})

export const profileInput = z.object({
  name: z.string().trim().min(1, 'Enter a display name.').max(80),
  introduction: z.string().max(2000),
  portrait,
  contact_email: z.union([z.literal(''), email], 'Enter a valid messaging email address, or none.'),
  share_contact: z.boolean(),
  email_opt_in: z.boolean(),
  revision: counter,
})

export const deskRole = z.enum(['dm', 'player'])

export const shortcutsInput = z.object({
  role: deskRole,
  revision: counter,
  items: z
    .array(
      z.object({
        destination: z.string().regex(/^[a-z-]{1,40}$/),
        label: z.string().trim().min(1).max(32),
        icon: z.string().regex(/^[a-z-]{1,40}$/),
      }),
    )
    .length(6, 'The Desk has six shortcuts.'),
})

/** The seat that an account wants to find again, and what the campaign is called in its library. */
export const linkInput = z.object({ code: z.string().max(12), token: z.string().max(400), name: z.string().max(60) })

/** A room of the library; its DM opens one again that was closed, as it was at that revision. */
export const resumeInput = z.object({
  code: z.string().max(12),
  reopen: z.literal(true).optional(),
  revision: counter.optional(),
})

export const removeInput = z.object({ kind: z.enum(['membership', 'character', 'backup']), id: z.string().max(150) })

function testNumber({ label, min, max }: { label: string; min: number; max: number }) {
  const sentence = `${label}: enter a whole number from ${min} to ${max.toLocaleString('en-US')}. Nothing was changed.`
  return z.int(sentence).min(min, sentence).max(max, sentence)
}

/** A new Test campaign, or one that begins again as it stood at that revision. */
export const testModeInput = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('create'),
    characters: testNumber(testSetupFields.characters),
    gold: testNumber(testSetupFields.gold),
    hp: testNumber(testSetupFields.hp),
  }),
  z.object({ action: z.literal('reset'), code: z.string().max(12), revision: counter }),
])

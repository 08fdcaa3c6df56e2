import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { told } from '../who-reads.ts'

/** Whom somebody played until they left the campaign: what they said there stays theirs. */
export const formerCharacterSchema = z.object({
  id,
  /** As everybody may read it. */
  name: told(z.string()),
})

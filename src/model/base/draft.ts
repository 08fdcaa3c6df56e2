import { createDraft, current, enableArrayMethods, finishDraft, isDraft } from 'immer'

/**
 * Changes of frozen values go through drafts: written in place, they come out as new values that share everything
 * untouched. Import these from here: without the array methods, taking one record out of thousands makes a draft of
 * each. The callbacks of `find`, `filter`, `some` and the like then get the records themselves, to be read only; what
 * `find` and `filter` give back may be written.
 */
enableArrayMethods()

export { createDraft, current, finishDraft, isDraft }

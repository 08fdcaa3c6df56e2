import type { RoomResponse } from '#contract/rooms/room-answers.ts'

/*
 * A room that has answered has done what it was asked for. Whatever fails from then on, such as a picture that doesn't
 * load, must not be taken for its refusal: people would do it again.
 */

/** What the room answers to a change. `applyChange` opens it, and tells a failure as what it is. */
export interface SavedChange {
  /** Null for whoever has left the room with it. */
  saved: RoomResponse | null
}

/** Goes on after the room has done something. */
export async function afterChange<Result>(follow: () => Promise<Result>): Promise<Result> {
  try {
    return await follow()
  } catch (cause) {
    throw new ChangeSavedNotLoadedError(cause)
  }
}

class ChangeSavedNotLoadedError extends Error {
  override name = 'ChangeSavedNotLoadedError'
  constructor(cause: unknown) {
    super(
      'Your change was saved, but this device could not load the updated campaign yet. It will appear after the next refresh; do not send it again.',
      { cause },
    )
  }
}

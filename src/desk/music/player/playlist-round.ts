interface RoundRules {
  shuffle: boolean
  repeat: boolean
  /** From 0 up to 1. */
  random: () => number
}

/** One time through a playlist: shuffled, every track comes once. */
export class PlaylistRound {
  readonly #heard = new Set<string>()

  begin(): void {
    this.#heard.clear()
  }

  hear(track: string): void {
    this.#heard.add(track)
  }

  /** The next track, or nothing when the playlist is over. `auto`: the current one ended by itself. */
  after(current: string, tracks: readonly string[], auto: boolean, rules: RoundRules): string | undefined {
    const index = tracks.indexOf(current)
    const endsHere = auto && !rules.repeat
    if (!rules.shuffle) return endsHere && index === tracks.length - 1 ? undefined : tracks[(index + 1) % tracks.length]
    let left = tracks.filter((id) => !this.#heard.has(id))
    if (left.length === 0) {
      if (endsHere) return undefined
      // A new round doesn't open with the track that just ended.
      this.begin()
      this.hear(current)
      left = tracks.filter((id) => id !== current)
    }
    return left[Math.min(left.length - 1, Math.floor(rules.random() * left.length))] ?? tracks[0]
  }
}

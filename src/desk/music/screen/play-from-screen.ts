import { onePress } from '#platform/one-press.ts'
import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { playlistPlayer } from '../player/device-player.ts'

/** The press that starts the music lets the ambience under it sound too. */
export function playFromScreen(playlistId: string, trackId?: string): void {
  void onePress(() => playlistPlayer.play(playlistId, trackId))
  void sceneAudio.unlock(true)
}

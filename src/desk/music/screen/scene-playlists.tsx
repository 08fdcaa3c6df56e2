/*
 * Lets the user tie a playlist to each menu scene and turn the following of those ties on or off.
 * The controls keep no state of their own: they show what `library` holds, and each change goes
 * out as a function passed to `edit`, which alters the library it is handed.
 */
import { useContext } from 'react'
import type { Scene } from '#shell/ambience/scenes.ts'
import { DrawingContext, SceneDrawing } from '#shell/scenery/scene-drawing.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Select } from '#ui/controls/select.tsx'
import { type AudioLibrary, menuSceneLabels } from '../library/audio-library.ts'
import type { AudioChanges } from './use-audio-changes.ts'

interface ScenePlaylistsProps {
  library: AudioLibrary
  edit: AudioChanges['edit']
}

/**
 * The cast is needed because `Object.keys` gives plain strings. The rows stand in the key order of
 * the labels.
 */
const scenes = Object.keys(menuSceneLabels) as Scene[]

export function ScenePlaylists({ library, edit }: ScenePlaylistsProps) {
  // Read above the rows' own providers: where no drawing context is set outside, each row passes
  // on undefined instead of its scene.
  const hasDrawings = useContext(DrawingContext) !== undefined
  const assign = (scene: Scene, playlistId: string) =>
    void edit(({ assignments }) => {
      // Removing the key makes the row's value undefined again, rather than leaving an empty id
      // behind.
      if (playlistId === '') delete assignments[scene]
      else assignments[scene] = playlistId
    })
  return (
    <section className="music-scenes">
      <h2 className="subheading">Scene playlists</h2>
      <p className="small hint">
        Switch to an assigned playlist when you enter its menu scene. Starts only after you press Play; pausing or
        stopping suspends switching.
      </p>
      <CheckboxRow
        label="Follow assigned scene playlists"
        checked={library.followScenes}
        onChange={(followScenes) => void edit((changed) => void (changed.followScenes = followScenes))}
      />
      <ul>
        {scenes.map((scene) => (
          <li key={scene} className="list-line">
            <label htmlFor={`music-${scene}`}>{menuSceneLabels[scene]}</label>
            <DrawingContext value={hasDrawings ? scene : undefined}>
              <SceneDrawing />
            </DrawingContext>
            <Select
              id={`music-${scene}`}
              none="Keep current playlist"
              options={library.playlists}
              value={library.assignments[scene]}
              onChange={(value) => assign(scene, value)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

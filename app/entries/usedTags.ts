import { ajax } from '@/core/requests/ajax.ts'
import { follow } from '@/core/requests/follow.ts'
import type { TagCloud } from '@api/account/settings.ts'
import { shallowRef } from 'vue'

/** The tags that others have used, the most used first. They are asked for when somebody is about to choose one. */
export function usedTags(path: string) {
  const tags = shallowRef<string[]>()
  let isAsked = false
  function take({ tagCloud }: TagCloud) {
    tags.value = Object.keys(tagCloud).sort((a, b) => tagCloud[b]! - tagCloud[a]!)
  }
  function ask() {
    isAsked = true
    const asked = ajax(`${path}/getTagCloud`, { quiet: true }).getc<TagCloud>()
    // Without them she writes her own.
    void follow(asked, take, () => (tags.value ??= []))
  }
  return () => {
    if (!isAsked) ask()
    return tags.value
  }
}

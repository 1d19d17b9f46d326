import { ajax } from '@/core/requests/ajax.ts'
import type { TagCloud } from '@api/settings.ts'
import { shallowRef } from 'vue'

/** The tags that others have used, the most used first. They are asked for when somebody is about to choose one. */
export function usedTags(path: string) {
  const tags = shallowRef<string[]>([])
  let isAsked = false
  const take = ({ tagCloud }: TagCloud) => {
    tags.value = Object.keys(tagCloud).sort((a, b) => tagCloud[b]! - tagCloud[a]!)
  }
  return () => {
    if (!isAsked)
      ajax(`${path}/getTagCloud`)
        .getc<TagCloud>(false)
        .update(take, false)
        .then(take, () => undefined)
    isAsked = true
    return tags.value
  }
}

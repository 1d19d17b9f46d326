import type { Checklist, Quest, QuestType } from '@api/tasks/checklists.ts'
import { isFilled } from '@api/tasks/quests.ts'
import { computed, ref, shallowRef, toRaw, type Ref } from 'vue'
import { addQuest, initQuestMeta, insertQuestAfterCheckpoint, newChecklist } from '../editing.ts'
import { keyOf } from './itemKeys.ts'
import { stepOf } from './lineKeys.ts'
import { placePasted, type PastedQuest } from './pasteQuests.ts'

/**
 * The items of a checklist that is being written, and the one that is open. Each change gives the checklist anew, and
 * leaves all other items the same objects: only the line that somebody types in is drawn again.
 */
export function useQuests(checklist: Ref<Checklist>, usualType: () => QuestType) {
  /** What was given last. Someone who has removed every item doesn't get new ones. */
  const given = shallowRef<Checklist>()
  const beginning = computed(() => {
    const empty = newChecklist()
    for (let count = 0; count < 3; count++) addQuest(empty, { questType: usualType() })
    return empty.quests
  })
  const isNew = computed(() => !checklist.value.quests.length && toRaw(checklist.value) !== given.value)
  /** Items that ask for nothing yet are no part of the checklist: whoever leaves them has nothing to lose. */
  const blank = shallowRef<Quest[]>()
  const quests = computed(() => (isNew.value ? (blank.value ?? beginning.value) : checklist.value.quests))

  const openKey = ref(isNew.value ? keyOf(beginning.value[0]!) : 0)
  let isTyped = false
  function open(quest: Quest) {
    openKey.value = keyOf(quest)
    isTyped = false
  }

  const copy = (): Checklist => ({ ...toRaw(checklist.value), quests: quests.value.map(quest => toRaw(quest)) })
  function give(next: Checklist) {
    if (isNew.value && !next.quests.some(isFilled)) return void (blank.value = next.quests)
    given.value = next
    checklist.value = next
  }
  const placeOf = ({ quests }: Pick<Checklist, 'quests'>, quest: Quest) =>
    quests.findIndex(one => keyOf(one) === keyOf(quest))

  function change(quest: Quest, fields: Partial<Quest>) {
    const next = copy()
    const at = placeOf(next, quest)
    if (at < 0) return
    const changed = { ...next.quests[at]!, ...fields }
    // Another kind of answer needs other settings.
    if (fields.response) changed.meta = initQuestMeta(next, changed)
    next.quests[at] = changed
    isTyped = true
    give(next)
  }

  function add(fields: Partial<Quest>, after?: Quest) {
    const next = copy()
    open(addQuest(next, fields, after && next.quests[placeOf(next, after)]))
    give(next)
  }

  function insert(checkpoint: Quest, questType: QuestType) {
    const next = copy()
    open(insertQuestAfterCheckpoint(next, next.quests[placeOf(next, checkpoint)]!, questType))
    give(next)
  }

  function move(from: number, to: number) {
    const next = copy()
    if (to < 0 || to >= next.quests.length) return
    next.quests.splice(to, 0, ...next.quests.splice(from, 1))
    give(next)
  }

  /** Gives the item that stands there now, or the last one. */
  function remove(quest: Quest): Quest | undefined {
    const next = copy()
    const at = placeOf(next, quest)
    next.quests.splice(at, 1)
    give(next)
    return next.quests[at] ?? next.quests.at(-1)
  }

  function paste(into: Quest, pasted: PastedQuest[]) {
    const next = copy()
    const { quests, last } = placePasted(next, next.quests[placeOf(next, into)]!, pasted)
    open(last)
    give({ ...next, quests })
  }

  /** Whether the key did something here. */
  function press(quest: Quest, key: string): boolean {
    const at = placeOf({ quests: quests.value }, quest)
    const following = quests.value[at + 1]
    const isEnd = !following || !isFilled(following)
    const step = stepOf(key, { isFilled: isFilled(quest), isFirst: !at, isLast: !following, isEnd, isTyped })
    if (step === 'next' && following && isEnd) open(following)
    else if (step === 'next') add({ questType: usualType(), response: quest.response }, quest)
    else if (step === 'remove') {
      open(quests.value[at - 1]!)
      remove(quest)
    }
    return Boolean(step)
  }

  return { quests, openKey, open, change, add, insert, move, remove, paste, press }
}

import type { Checklist, Quest, QuestType } from '@api/tasks/checklists.ts'
import { isFilled } from '@api/tasks/quests.ts'
import { computed, ref, shallowRef, toRaw, type Ref } from 'vue'
import { addQuest, initQuestMeta, insertQuestAfterCheckpoint, newChecklist } from '../editing.ts'
import { keyOf } from './itemKeys.ts'
import { keyAction } from './lineKeys.ts'
import { insertPasted, type PastedQuest } from './pasteQuests.ts'

/**
 * State of the checklist editor: the items, and the expanded one. Each change creates a new checklist, but reuses the
 * objects of the unchanged items, so that only the changed row is rendered again.
 */
export function useQuests(checklist: Ref<Checklist>, defaultType: () => QuestType) {
  /**
   * The last checklist passed to the parent. Tells apart a new checklist, which starts with empty items, from one whose
   * items the user has removed.
   */
  const lastEmitted = shallowRef<Checklist>()
  const initialQuests = computed(() => {
    const empty = newChecklist()
    for (let count = 0; count < 3; count++) addQuest(empty, { questType: defaultType() })
    return empty.quests
  })
  const isNew = computed(() => !checklist.value.quests.length && toRaw(checklist.value) !== lastEmitted.value)
  /**
   * The empty items that a new checklist starts with. They are not part of the checklist yet, so leaving the form loses
   * nothing.
   */
  const emptyQuests = shallowRef<Quest[]>()
  const quests = computed(() => (isNew.value ? (emptyQuests.value ?? initialQuests.value) : checklist.value.quests))

  const openKey = ref(isNew.value ? keyOf(initialQuests.value[0]!) : 0)
  let isTyped = false
  function open(quest: Quest) {
    openKey.value = keyOf(quest)
    isTyped = false
  }

  const copyChecklist = (): Checklist => ({
    ...toRaw(checklist.value),
    quests: quests.value.map(quest => toRaw(quest)),
  })
  function emitChange(next: Checklist) {
    if (isNew.value && !next.quests.some(isFilled)) return void (emptyQuests.value = next.quests)
    lastEmitted.value = next
    checklist.value = next
  }
  const indexOfQuest = ({ quests }: Pick<Checklist, 'quests'>, quest: Quest) =>
    quests.findIndex(item => keyOf(item) === keyOf(quest))

  function change(quest: Quest, fields: Partial<Quest>) {
    const next = copyChecklist()
    const at = indexOfQuest(next, quest)
    if (at < 0) return
    const changed = { ...next.quests[at]!, ...fields }
    // Other types of answers need other settings: reset them.
    if (fields.response) changed.meta = initQuestMeta(next, changed)
    next.quests[at] = changed
    isTyped = true
    emitChange(next)
  }

  function add(fields: Partial<Quest>, after?: Quest) {
    const next = copyChecklist()
    open(addQuest(next, fields, after && next.quests[indexOfQuest(next, after)]))
    emitChange(next)
  }

  function insert(checkpoint: Quest, questType: QuestType) {
    const next = copyChecklist()
    open(insertQuestAfterCheckpoint(next, next.quests[indexOfQuest(next, checkpoint)]!, questType))
    emitChange(next)
  }

  function move(from: number, to: number) {
    const next = copyChecklist()
    if (to < 0 || to >= next.quests.length) return
    next.quests.splice(to, 0, ...next.quests.splice(from, 1))
    emitChange(next)
  }

  /** Removes an item. Returns the item after it, or else the last one. */
  function remove(quest: Quest): Quest | undefined {
    const next = copyChecklist()
    const at = indexOfQuest(next, quest)
    next.quests.splice(at, 1)
    emitChange(next)
    return next.quests[at] ?? next.quests.at(-1)
  }

  function paste(into: Quest, pasted: PastedQuest[]) {
    const next = copyChecklist()
    const { quests, last } = insertPasted(next, next.quests[indexOfQuest(next, into)]!, pasted)
    open(last)
    emitChange({ ...next, quests })
  }

  /** Handles a key that was pressed in an item. Returns false if the browser should handle it. */
  function press(quest: Quest, key: string): boolean {
    const at = indexOfQuest({ quests: quests.value }, quest)
    const following = quests.value[at + 1]
    const isEnd = !following || !isFilled(following)
    const step = keyAction(key, { isFilled: isFilled(quest), isFirst: !at, isLast: !following, isEnd, isTyped })
    if (step === 'next' && following && isEnd) open(following)
    else if (step === 'next') add({ questType: defaultType(), response: quest.response }, quest)
    else if (step === 'remove') {
      open(quests.value[at - 1]!)
      remove(quest)
    }
    return Boolean(step)
  }

  return { quests, openKey, open, change, add, insert, move, remove, paste, press }
}

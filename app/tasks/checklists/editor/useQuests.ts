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
    if (isNew.value && !next.quests.some(isFilled)) {
      emptyQuests.value = next.quests
      return
    }
    lastEmitted.value = next
    checklist.value = next
  }
  const indexOfQuest = ({ quests }: Pick<Checklist, 'quests'>, quest: Quest) =>
    quests.findIndex(item => keyOf(item) === keyOf(quest))

  function change(quest: Quest, fields: Partial<Quest>) {
    const next = copyChecklist()
    const index = indexOfQuest(next, quest)
    if (index < 0) return
    const changedQuest = { ...next.quests[index]!, ...fields }
    // Another kind of answer needs other settings: add their defaults.
    if (fields.response) changedQuest.meta = initQuestMeta(next, changedQuest)
    next.quests[index] = changedQuest
    isTyped = true
    emitChange(next)
  }

  /** Adds an item after another one, or at the end, and opens it. */
  function add(fields: Partial<Quest>, after?: Quest) {
    const next = copyChecklist()
    const previous = after && next.quests[indexOfQuest(next, after)]
    open(addQuest(next, fields, previous))
    emitChange(next)
  }

  /** Adds an item at the end of a checkpoint's section, and opens it. */
  function insert(checkpoint: Quest, questType: QuestType) {
    const next = copyChecklist()
    const copiedCheckpoint = next.quests[indexOfQuest(next, checkpoint)]!
    open(insertQuestAfterCheckpoint(next, copiedCheckpoint, questType))
    emitChange(next)
  }

  function move(from: number, to: number) {
    const next = copyChecklist()
    if (to < 0 || to >= next.quests.length) return
    const movedQuests = next.quests.splice(from, 1)
    next.quests.splice(to, 0, ...movedQuests)
    emitChange(next)
  }

  /** Removes an item. Returns the item after it, or else the last one. */
  function remove(quest: Quest): Quest | undefined {
    const next = copyChecklist()
    const index = indexOfQuest(next, quest)
    next.quests.splice(index, 1)
    emitChange(next)
    return next.quests[index] ?? next.quests.at(-1)
  }

  function paste(into: Quest, pasted: PastedQuest[]) {
    const next = copyChecklist()
    const copiedQuest = next.quests[indexOfQuest(next, into)]!
    const { quests, last } = insertPasted(next, copiedQuest, pasted)
    open(last)
    emitChange({ ...next, quests })
  }

  /** Handles a key that was pressed in an item. Returns false if the browser should handle it. */
  function press(quest: Quest, key: string): boolean {
    const index = indexOfQuest({ quests: quests.value }, quest)
    const nextQuest = quests.value[index + 1]
    const isNextEmpty = nextQuest !== undefined && !isFilled(nextQuest)
    const action = keyAction(key, {
      isFilled: isFilled(quest),
      isFirst: index === 0,
      isLast: !nextQuest,
      isEnd: !nextQuest || isNextEmpty,
      isTyped,
    })
    switch (action) {
      case 'next':
        if (isNextEmpty) open(nextQuest)
        else add({ questType: defaultType(), response: quest.response }, quest)
        return true
      case 'remove':
        open(quests.value[index - 1]!)
        remove(quest)
        return true
      default:
        return false
    }
  }

  return { quests, openKey, open, change, add, insert, move, remove, paste, press }
}

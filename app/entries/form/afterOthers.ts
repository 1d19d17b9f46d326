import { answerOf } from '@/core/requests/refusal.ts'
import type { Form } from '@/ui/inputs/useForm.ts'
import type { EditConflict } from '@api/templates.ts'
import { onScopeDispose, ref } from 'vue'
import { rivalTexts } from './rivalTexts.ts'

/**
 * For a form that two people may have open. Where somebody else was faster, `catchUp` fills it with what she has saved,
 * and says whether there is any. It is sent again then, unless both have changed the same: `OthersWords` shows that, and
 * one decides.
 */
export function afterOthers<Kept extends Pick<Form, 'rivals' | 'fieldOf'>>(
  form: Kept,
  catchUp: () => Promise<boolean>,
) {
  const changedBy = ref<string[]>([])
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function sendAfterOthers<Saved>(send: () => Promise<Saved>): Promise<Saved> {
    try {
      return await send()
    } catch (failure) {
      const { changedBy: names } = answerOf<EditConflict>(failure)
      if (!names || isLeft) throw failure
      const isNew = await catchUp()
      changedBy.value = names
      // Whoever has left by now has said what becomes of her words.
      if (!isNew || isLeft || rivalTexts(form).length) throw failure
      return sendAfterOthers(send)
    }
  }
  return { form, changedBy, sendAfterOthers }
}

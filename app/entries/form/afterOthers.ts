import { answerOf } from '@/core/requests/refusal.ts'
import type { Form } from '@/ui/inputs/useForm.ts'
import type { EditConflict } from '@api/templates.ts'
import { ref } from 'vue'
import { rivalTexts } from './rivalTexts.ts'

/**
 * For a dialog that two people may have open. Where somebody else was faster, `refill` fills the form with what she has
 * saved, and it is sent again, unless both have changed the same: then `OthersWords` shows it, and one decides.
 */
export function afterOthers(form: Form, refill: () => Promise<unknown>) {
  const changedBy = ref<string[]>([])
  async function send<Saved>(save: () => Promise<Saved>): Promise<Saved> {
    try {
      return await save()
    } catch (failure) {
      const { changedBy: names } = answerOf<EditConflict>(failure)
      if (!names) throw failure
      await form.meet(refill)
      changedBy.value = names
      if (rivalTexts(form).length) throw failure
      return send(save)
    }
  }
  return { form, changedBy, send }
}

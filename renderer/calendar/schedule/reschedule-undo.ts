import { claimScheduleUndoToast, releaseScheduleUndoToast } from '../../board'
import { translateCached as t, undoBy, useToastStore } from '../../ui'

// The calendar offers to take back its newest change of a date, and only that: by the toast that
// tells of it.

export interface RescheduleUndo {
  itemId: string
  // "from → to"
  text: string
  // False: it couldn't be taken back, and the user knows why.
  undo(): Promise<boolean>
}

const { push, dismiss } = useToastStore.getState()

let armed: { record: RescheduleUndo; toastId: string } | null = null
// Outlives the toast while something newer is written: it is offered again when that fails.
let last: RescheduleUndo | null = null

export const rescheduleUndo = {
  arm(record: RescheduleUndo): void {
    const toastId = push(record.text, 'info', {
      group: 'calendar-reschedule',
      actions: [
        {
          ...undoBy(rescheduleUndo.run, rescheduleUndo.runFromKeyboard),
          label: t('calendar.undoReschedule'),
        },
      ],
      onDismiss: () => {
        releaseScheduleUndoToast(record.itemId, toastId)
        if (armed?.toastId === toastId) forget()
      },
    })
    armed = { record, toastId }
    last = record
    claimScheduleUndoToast(record.itemId, toastId)
  },

  // What was done can be offered later, but another change is shown now.
  record(record: RescheduleUndo): void {
    last = record
  },

  disarm(): void {
    const toastId = armed?.toastId
    armed = null
    if (toastId !== undefined) dismiss(toastId)
  },

  restore(): void {
    if (last) rescheduleUndo.arm(last)
  },

  async run(): Promise<boolean> {
    if (!armed) return false
    const { record, toastId } = armed
    forget()
    dismiss(toastId)
    return record.undo()
  },

  // A key gives no sign of its own that it did something.
  async runFromKeyboard(): Promise<void> {
    const operation = armed?.record.text
    if (operation === undefined || !(await rescheduleUndo.run())) return
    push(t('undo.done', { operation }), 'info', { variant: 'subtle' })
  },

  close(): void {
    rescheduleUndo.disarm()
    last = null
  },
}

function forget(): void {
  armed = null
  last = null
}

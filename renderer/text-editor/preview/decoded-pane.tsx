/*
 * Shows the result of a decoding in a side pane, with buttons to copy it, insert it into the page,
 * search it or close the pane. A token is laid out as header, payload and times, any other result
 * as one plain text. Copy and insert take the whole output in both cases, not the part on view.
 * The pane holds no copy of the result: it draws from its props, and closing goes through the
 * decode store by item.
 */
import { Search, X } from 'lucide-react'
import { type Ref, useMemo, useRef } from 'react'
import { type DecodeResult, decodedName } from '../../../shared/code/decode-text'
import {
  Button,
  cn,
  ICON_SM,
  SectionLabel,
  Tip,
  translateCached,
  useT,
  useToastStore,
} from '../../ui'
import { getCodeEditorForItem } from '../editor/code-editor-handle'
import { useCodeDecodeStore } from '../page/code-decode-store'
import { insertBelowSelection } from '../structure/selection-tools'
import { DecodedCodeView, type DecodedCodeViewHandle } from './decoded-code-view'
import { jwtTimeClaims } from './jwt-claims'

export interface DecodedPaneProps {
  itemId: string
  result: DecodeResult
}

// What a piece of the page says when it is decoded, beside the page.
export function DecodedPane({ itemId, result }: DecodedPaneProps) {
  const t = useT()
  // The one view that the search button reaches: the plain text, or the payload when the result is
  // a token. The header's view gets no ref, so its search opens only by key while it has the
  // focus.
  const main = useRef<DecodedCodeViewHandle>(null)
  const { output, jwt } = result
  const close = () => useCodeDecodeStore.getState().close(itemId)
  const insert = () => {
    // Looked up at the press and not kept, since the page's editor can come and go while this pane
    // stays. With no editor to write to, the pane stays open and the result is not lost.
    const view = getCodeEditorForItem(itemId)?.getView()
    if (!view) return
    insertBelowSelection(view, output)
    // Only after the insertion, so that the pane goes once its text is in the page.
    close()
  }
  return (
    <div className="flex h-full flex-col bg-surface">
      <div className="flex min-h-bar-toolbar shrink-0 flex-wrap items-center gap-1 border-surface-border border-b px-3 text-chrome-xs">
        <span className="mr-auto truncate text-muted">
          {t('decodedPane.decoded', { label: decodedName(result, t) })}
        </span>
        <Button size="sm" onClick={() => void copy(output)}>
          {t('decodedPane.copy')}
        </Button>
        <Button size="sm" onClick={insert}>
          {t('decodedPane.insert')}
        </Button>
        <Tip content={t('decodedPane.search')}>
          <Button
            size="sm"
            aria-label={t('decodedPane.search')}
            // The press would take the focus back from the field that it opens.
            onMouseDown={event => event.preventDefault()}
            onClick={() => main.current?.toggleSearch()}
          >
            <Search aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
        <Tip content={t('decodedPane.close')}>
          <Button size="sm" aria-label={t('decodedPane.close')} onClick={close}>
            <X aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
      </div>
      <div className="min-h-0 flex-1 overflow-auto px-4 py-3">
        {jwt ? (
          <JwtBody jwt={jwt} mainRef={main} />
        ) : (
          <DecodedCodeView ref={main} text={output} language="plain" />
        )}
      </div>
    </div>
  )
}

interface JwtBodyProps {
  /**
   * The owner draws this part only when the result holds a token, so null is ruled out here.
   */
  jwt: NonNullable<DecodeResult['jwt']>
  mainRef: Ref<DecodedCodeViewHandle>
}

function JwtBody({ jwt: { header, payload }, mainRef }: JwtBodyProps) {
  const t = useT()
  // Parsed again only when the payload changes, not at each render. The current time is taken in
  // the same step, so expiry is judged as of then. A payload without readable times gives an empty
  // list, and the list is left out below.
  const claims = useMemo(() => jwtTimeClaims(payload), [payload])
  return (
    <div className="flex flex-col gap-1 text-chrome-xs">
      <SectionLabel density="menu">header</SectionLabel>
      <DecodedCodeView text={header} language="json" />
      <SectionLabel density="menu" className="mt-3">
        payload
      </SectionLabel>
      <DecodedCodeView ref={mainRef} text={payload} language="json" />
      {claims.length > 0 && (
        <ul className="mt-3 flex flex-col gap-1 text-muted">
          {claims.map(({ name, label, human, expired }) => (
            <li key={name}>
              <code>{name}</code> — {label} {human}
              {expired !== undefined && (
                <span className={cn(expired && 'text-danger')}>
                  {t(expired ? 'decodedPane.claimExpired' : 'decodedPane.claimValid')}
                </span>
              )}
            </li>
          ))}
        </ul>
      )}
      <p className="mt-3 text-subtle">{t('decodedPane.signatureNote')}</p>
    </div>
  )
}

/**
 * Does not reject when the clipboard refuses: the failure becomes an error toast. That is why the
 * button can drop the promise.
 */
async function copy(text: string): Promise<void> {
  // Read from the store directly, as hooks cannot be called outside a component. The cached
  // translation below is used for the same reason.
  const { push } = useToastStore.getState()
  try {
    await navigator.clipboard.writeText(text)
    push(translateCached('decodedPane.copied'), 'info', { variant: 'subtle' })
  } catch {
    push(translateCached('noteCode.copyFailed'), 'error')
  }
}

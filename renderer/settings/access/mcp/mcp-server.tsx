/*
 * Draws the card for the MCP server: its switch and state, the client configuration with its
 * token, the projects that may be reached, and the access log. One call of useMcpServer at the top
 * holds the whole state, and the sections get that object or parts of it, so a change made in one
 * shows in the others. The sections exist while the server is known to be enabled. Handlers start
 * the writes with void, because the hook deals with their failures itself.
 */
import type { McpStatus } from '../../../../shared/channels/mcp'
import { translateCached, useT, useToastStore } from '../../../ui'
import { EnvStatusPlate, type EnvTone, Hint, SettingsSwitchRow } from '../../widgets'
import { Action, Alert, ChannelCard, ChannelSection, TextAction } from '../channel-card'
import { LogRows } from '../log-rows'
import { ALL_SPACES, ProjectRows, SpaceChips, useProjectChoice } from '../project-choice'
import { type McpServer, useMcpServer } from './use-mcp-server'

export function McpServerSettings() {
  const t = useT()
  const server = useMcpServer()
  // Status has three cases: null without a failure means the first answer is still due, null with
  // a failure brings the alert, and a value fills the card. As long as it is null the switch stays
  // disabled and off, since there is no known state to switch from.
  const { hasStatusFailed, setEnabled, status } = server
  // After a failure the state text is left out, because the alert in the card already tells it and
  // "checking" would be untrue.
  const checking = hasStatusFailed ? null : t('mcpServer.stateChecking')
  return (
    <ChannelCard
      title={t('mcpServer.title')}
      hint={t('mcpServer.headerHint')}
      status={status ? t(stateOf(status), { port: status.port }) : checking}
      tone={status ? toneOf(status) : 'neutral'}
      switchLabel={t('mcpServer.enableLabel')}
      switchDisabled={!status}
      enabled={status?.enabled ?? false}
      onEnabledChange={enabled => void setEnabled(enabled)}
      notices={hasStatusFailed && <Alert>{t('mcpServer.errorStatus')}</Alert>}
    >
      {status?.enabled && (
        <>
          <EnvStatusPlate tone="warn">{t('mcpServer.cloudWarning')}</EnvStatusPlate>
          <ConnectionSection status={status} onRenew={() => void server.renewToken()} />
          <ProjectsSection server={server} />
          <LogSection server={server} />
        </>
      )}
    </ChannelCard>
  )
}

/**
 * Gives the message key, not the text. Disabled is tested first, so running counts only for an
 * enabled server: enabled with running false gives the stopped state.
 */
function stateOf({ enabled, running }: McpStatus) {
  if (!enabled) return 'mcpServer.stateDisabled'
  return running ? 'mcpServer.stateRunning' : 'mcpServer.stateStopped'
}

/**
 * Has to branch like stateOf, so that colour and words agree. Enabled but not running is an error
 * here, while disabled is neutral because it was the user's choice.
 */
function toneOf({ enabled, running }: McpStatus): EnvTone {
  if (!enabled) return 'neutral'
  return running ? 'ok' : 'error'
}

// What assistants take over into their own settings.
function mcpClientConfig({ port, token }: McpStatus): string {
  // Without a token there would be nothing for the Authorization header to carry, so no
  // configuration is built.
  if (!token) return ''
  // The variable's name becomes the key under mcpServers through the shorthand below, so renaming
  // it changes what users paste. The url points to the loopback address, so the client has to run
  // on the same machine. With port 4000 it ends in :4000/mcp.
  const zelkora = {
    type: 'http',
    url: `http://127.0.0.1:${port}/mcp`,
    headers: { Authorization: `Bearer ${token}` },
  }
  return JSON.stringify({ mcpServers: { zelkora } }, null, 2)
}

function ConnectionSection({ status, onRenew }: { status: McpStatus; onRenew(): void }) {
  const t = useT()
  // Built anew from status on every render, so once a renewed token has been read, the text shown
  // and the text copied both hold it.
  const config = mcpClientConfig(status)

  // The toast comes after the awaited write. If the clipboard refuses, the rejection skips the
  // toast and is swallowed by the button's handler, so success is not claimed.
  async function copy() {
    await navigator.clipboard.writeText(config)
    const label = translateCached('mcpServer.configLabel')
    useToastStore.getState().push(translateCached('mcpServer.copiedToast', { label }))
  }

  return (
    <ChannelSection title={t('mcpServer.connection')}>
      <Hint>{t('mcpServer.pasteHint')}</Hint>
      <pre className="max-h-48 select-text overflow-auto rounded-md bg-sunken px-2.5 py-1.5 font-mono text-chrome-xs">
        {config}
      </pre>
      <div className="flex flex-wrap gap-2">
        <Action label={t('mcpServer.copyConfig')} onClick={() => void copy().catch(() => {})} />
        <Action label={t('mcpServer.regenerateToken')} onClick={onRenew} />
      </div>
    </ChannelSection>
  )
}

function ProjectsSection({ server }: { server: McpServer }) {
  const t = useT()
  // When the grants could not be read, the alert takes the place of the switch and the picker: the
  // values in grants may then be defaults or out of date, and a change would be based on them.
  const { grants, haveGrantsFailed, setGrantAll } = server
  return (
    <ChannelSection title={t('mcpServer.allowedProjects')}>
      {haveGrantsFailed ? (
        <Alert>{t('mcpServer.errorGrants')}</Alert>
      ) : (
        <>
          <SettingsSwitchRow
            label={t('mcpServer.allProjects')}
            hint={t('mcpServer.allProjectsHint')}
            checked={grants.grantAll}
            onCheckedChange={grantAll => void setGrantAll(grantAll)}
          />
          {!grants.grantAll && <ProjectPicker server={server} />}
        </>
      )}
    </ChannelSection>
  )
}

function ProjectPicker({ server }: { server: McpServer }) {
  const t = useT()
  // The chosen space lives in this hook, and the picker is unmounted while all projects are
  // allowed. Switching that on and off again therefore starts with all spaces. The hook must stay
  // above the early return below to keep the order of hooks.
  const { projects, setSpaceId, spaceId, spaces, visible } = useProjectChoice()
  const granted = server.grants.grantedProjectIds
  const change = (projectIds: string[]) => void server.setGrantedProjects(projectIds)
  if (projects.length === 0) return <Hint>{t('mcpServer.noProjects')}</Hint>

  const ids = visible.map(({ id }) => id)
  // True for an empty list as well, but the button that uses it is drawn only when there are
  // visible projects.
  const areAllGranted = ids.every(id => granted.includes(id))
  // Works on the visible projects and keeps grants of the hidden ones. With a, b and x granted and
  // a, b and c visible, the first click adds c and gives a, b, x, c. Now all visible ones are
  // granted, so the next click leaves just x. Taking only the missing ids avoids duplicates.
  const toggleAll = () => {
    const others = granted.filter(id => !ids.includes(id))
    const missing = ids.filter(id => !granted.includes(id))
    change(areAllGranted ? others : [...granted, ...missing])
  }
  return (
    <>
      <SpaceChips
        allLabel={t('mcpServer.allSpaces')}
        spaces={spaces}
        spaceId={spaceId}
        onChoose={setSpaceId}
      />
      {ids.length > 0 ? (
        <div>
          <TextAction
            label={t(areAllGranted ? 'mcpServer.deselectAll' : 'mcpServer.selectAll')}
            onClick={toggleAll}
          />
          <ProjectRows projects={visible} granted={granted} onChange={change} />
        </div>
      ) : (
        <Hint>
          {t(spaceId === ALL_SPACES ? 'mcpServer.noProjects' : 'mcpServer.noProjectsInSpace')}
        </Hint>
      )}
      {granted.length === 0 && <Hint>{t('mcpServer.noneGrantedHint')}</Hint>}
    </>
  )
}

function LogSection({ server }: { server: McpServer }) {
  const t = useT()
  const { clearLog, entries } = server
  // Takes out the fields that need wording and passes on the rest, which must include the id and
  // ts that LogRows reads. A client's id is put before the summary if there is one, and an entry
  // without scopeHit gets the mark behind its time.
  const rows = entries.map(({ clientId, scopeHit, summary, ...entry }) => ({
    ...entry,
    text: clientId ? `${clientId}: ${summary}` : summary,
    ...(!scopeHit && { mark: t('mcpServer.auditNoScope') }),
  }))
  const isEmpty = rows.length === 0
  return (
    <ChannelSection
      title={t('mcpServer.accessLog')}
      action={
        !isEmpty && <TextAction label={t('mcpServer.clear')} onClick={() => void clearLog()} />
      }
    >
      {isEmpty ? <Hint>{t('mcpServer.auditEmpty')}</Hint> : <LogRows rows={rows} />}
    </ChannelSection>
  )
}

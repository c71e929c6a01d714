/** The rows of work orders and tasks that were created from an inspection's answers. A tap opens them. */
import type { TemplateResult } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { neededPlaceholders } from '../../core/queue/write.ts';
import { row } from '../../kit/views/rows.ts';
import { isOpenableFromHere, moduleNamed, open } from '../../records/modules.ts';
import { isPlaceholder } from '../../records/reference.ts';
import { withRefusedLinks } from '../../records/refused-rows.ts';
import { refusalBadge } from '../../records/unsent.ts';
import type { Props } from '../editor/section.ts';
import { decodeLinked, type InspectionQuestion, type LinkedTask } from '../question.ts';

/** Shown until the server has given them a number. */
const PENDING = { workorders: 'Pending WO', pms: 'Pending Task' } as const;

/**
 * The linked records. Those whose creation was refused and `wanted` are added: the server's copy of the
 * inspection doesn't have them.
 */
export function linkedRows(
  module: keyof typeof PENDING,
  links: readonly LinkedTask[],
  { refused, session }: Pick<Props, 'refused' | 'session'>,
  wanted: (refused: RefusedChange) => boolean = () => true,
): readonly TemplateResult[] {
  const key = moduleNamed(module)?.records?.key;
  const refusedCreations = refused.filter(
    (change) =>
      change.write.creates &&
      change.write.recordKey === key?.(change.write.creates) &&
      wanted(change),
  );
  const canOpen =
    isOpenableFromHere(module) && !(module === 'workorders' && session.vendorEmployee);
  return withRefusedLinks(links, refusedCreations, decodeLinked).map(
    ({ serviceRequestId: id, categoryIssue, status, assignedTo }) => {
      const number = isPlaceholder(id) ? PENDING[module] : `#${id}`;
      const creation = refusedCreations.filter(({ write }) => write.creates === id);
      return row({
        title: categoryIssue || number,
        lines: categoryIssue ? [number, assignedTo] : [assignedTo],
        when: [status],
        badges: creation.length > 0 ? [refusalBadge(creation)] : [],
        open: canOpen ? () => open(module, id, { backHere: true }) : undefined,
      });
    },
  );
}

/** The rows of one answer. None in a dynamic inspection: its record doesn't link them to answers. */
export function linkedTo(question: InspectionQuestion, props: Props): readonly TemplateResult[] {
  if (props.record.isDynamicInspection) return [];
  const { answerId, externalAnswerIdKey, assocWorkOrders, assocPMs } = question;
  const isFromAnswer = ({ write }: RefusedChange) =>
    [write.parameters['srrobjid'], ...neededPlaceholders(write)].some(
      (id) => id && [answerId, externalAnswerIdKey].includes(String(id)),
    );
  return [
    ...linkedRows('workorders', assocWorkOrders, props, isFromAnswer),
    ...linkedRows('pms', assocPMs, props, isFromAnswer),
  ];
}

/** What came of an inspection's answers, work orders and tasks, in rows that lead there. */
import type { TemplateResult } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { neededPlaceholders } from '../../core/queue/write.ts';
import { REFUSED, row } from '../../kit/views/rows.ts';
import { isOpenableFromHere, moduleNamed, open } from '../../records/modules.ts';
import { isPlaceholder } from '../../records/reference.ts';
import { withRefusedLinks } from '../../records/refused.ts';
import type { Props } from '../editor/section.ts';
import { decodeLinked, type InspectionQuestion, type LinkedTask } from '../question.ts';

/** In the place of a number that it hasn't got yet. */
const PENDING = { workorders: 'Pending WO', pms: 'Pending Task' } as const;

/**
 * Those that the server has refused stay among them, though its copy of the inspection says nothing of them:
 * all, or the `meant` ones.
 */
export function linkedRows(
  module: keyof typeof PENDING,
  links: readonly LinkedTask[],
  { refused, session }: Pick<Props, 'refused' | 'session'>,
  meant: (refused: RefusedChange) => boolean = () => true,
): readonly TemplateResult[] {
  const key = moduleNamed(module)?.records?.key;
  const noes = refused.filter(
    (change) =>
      change.call.creates && change.call.recordKey === key?.(change.call.creates) && meant(change),
  );
  const leads = isOpenableFromHere(module) && !(module === 'workorders' && session.vendorEmployee);
  return withRefusedLinks(links, noes, decodeLinked).map(
    ({ serviceRequestId: id, categoryIssue, status, assignedTo }) => {
      const number = isPlaceholder(id) ? PENDING[module] : `#${id}`;
      return row({
        title: categoryIssue || number,
        lines: categoryIssue ? [number, assignedTo] : [assignedTo],
        when: [status],
        badges: noes.some(({ call }) => call.creates === id) ? [REFUSED] : [],
        open: leads ? () => open(module, id, { backHere: true }) : undefined,
      });
    },
  );
}

/** What came of one answer; of a dynamic inspection's answers the record doesn't say which. */
export function linkedTo(question: InspectionQuestion, props: Props): readonly TemplateResult[] {
  if (props.record.isDynamicInspection) return [];
  const { answerId, externalAnswerIdKey, assocWorkOrders, assocPMs } = question;
  const isOfIt = ({ call }: RefusedChange) =>
    [call.parameters['srrobjid'], ...neededPlaceholders(call)].some(
      (id) => id && [answerId, externalAnswerIdKey].includes(String(id)),
    );
  return [
    ...linkedRows('workorders', assocWorkOrders, props, isOfIt),
    ...linkedRows('pms', assocPMs, props, isOfIt),
  ];
}

/** Adds photos to an answer. They are files of the answer, sent as changes of the inspection. */
import { say } from '../../kit/news.ts';
import { ask } from '../../kit/pages.ts';
import { decodeAttachment } from '../../photos/attachment.ts';
import { uploadPhotos } from '../../photos/upload.ts';
import type { Write } from '../../records/save.ts';
import type { Editor } from '../editor/section.ts';
import type { Inspection } from '../inspection.ts';
import type { InspectionQuestion } from '../question.ts';
import { changeStored, withProgress } from './changes.ts';
import { filesOf, type AskedSection } from './sections.ts';

interface Latest {
  readonly record: Inspection;
  readonly section: AskedSection;
}

/** `latest` is called for each photo: the inspection may have changed since the one before. */
export async function addPhotos(
  { draftKey, save }: Editor,
  id: string,
  latest: () => Latest,
): Promise<void> {
  await ask('pagePhotoOverlay', {
    draftKey: `${draftKey}_photo_${id}`,
    async keep(photo, alongside) {
      const { record, section } = latest();
      const { question } = section.asked.find(({ shown }) => shown.id === id)!;
      const { writes, alongside: pending } = await uploadPhotos<Inspection>(
        record,
        [{ address: photo.address, comment: photo.comment, isPublic: photo.isPublic }],
        filesOf(question),
      );
      const added = decodeAttachment({ isPhoto: true, link: photo.address });
      const asked = section.asked.map((one) =>
        one.shown.id === id ? { ...one, photos: [...(one.photos ?? []), added] } : one,
      );
      await save(
        writes.map((write) => ({
          ...toAnswer(write, record, question),
          change: (stored) => withProgress(stored, { ...section, asked }),
        })),
        [...changeStored(record, section), ...pending, ...alongside],
      );
      say('Photo saved');
    },
  });
}

/** The write of a photo, changed to name the answer. The answer's id may still be a client key. */
function toAnswer(
  write: Write<Inspection>,
  { inspectionTitle }: Inspection,
  { answerId }: InspectionQuestion,
): Write<Inspection> {
  const { doid: _, uniqueDocumentId, ...parameters } = write.parameters;
  return {
    ...write,
    parameters: { ...parameters, qdoc: 'T', dotyp: 'QUESTION_ANSWER', dtitle: inspectionTitle },
    references: [
      { name: 'uniqueDocumentId', objectType: 'SERVICE_REQUEST', id: String(uniqueDocumentId) },
      { name: 'doid', objectType: 'ANSWER', id: answerId },
    ],
  };
}

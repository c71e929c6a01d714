/** Puts a photo into a gallery of a tenant site. */
import { html, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { blocker, sayNone } from '../../kit/views/missing-data.ts';
import { watch } from '../../records/watch.ts';
import { newMessage } from '../new-message.ts';
import { onePhoto } from '../one-photo.ts';
import { tenantSites, type TenantSite } from '../sites.ts';
import markup from './post-photo-to-gallery-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePostPhotoToGallery: void;
  }
}

const UNTOUCHED = { site: '', gallery: '', photo: '', description: '', isAnnounced: false };

const NO_SITE = { id: '0', name: '-- Select a Site --' };
const NO_GALLERY = { id: '0', name: '-- Select a Photo Gallery --' };

export async function pagePostPhotoToGalleryLoaded({
  signal,
  leave,
}: OpenPage<'pagePostPhotoToGallery'>): Promise<void> {
  const [content, upload] = [getDOM('postPhotoToGallery'), getDOM('btnGalUploadPhoto')];
  const post = await newMessage(
    { kind: 'galleryPhoto', untouched: UNTOUCHED, content, leave },
    signal,
  );
  const { typed } = post;
  const photo = await onePhoto(post, { suffix: 'Gallery', add: 'galleryPhotoBtn' }, draw);
  let sites: readonly TenantSite[] = [];

  function chosen() {
    const site = sites.find(({ id }) => id === typed.value.site);
    return { site, gallery: site?.galleries.find(({ id }) => id === typed.value.gallery) };
  }

  function enter(fields: Partial<typeof UNTOUCHED>): void {
    typed.change(fields);
    draw();
  }

  function draw(): void {
    const { site, gallery } = chosen();
    const { description, isAnnounced } = typed.value;
    render(
      html`${choice({
        id: 'ddSelectSite',
        label: 'WHERE TO UPLOAD PHOTO',
        rows: [NO_SITE, ...sites],
        chosen: site,
        choose: ({ id }) => enter({ site: id, gallery: '' }),
        isRequired: true,
      })}
      ${
        site?.galleries.length === 0
          ? blocker(sayNone('site', 'photo galleries'))
          : choice({
              id: 'ddSelectPhotoGallery',
              label: 'PHOTO GALLERY',
              isLabelHidden: true,
              rows: [NO_GALLERY, ...(site?.galleries ?? [])],
              chosen: gallery,
              choose: ({ id }) => enter({ gallery: id }),
              isRequired: true,
            })
      }
      ${photo.draw()}
      ${textField({
        id: 'txtGalDescription',
        label: 'DESCRIPTION',
        placeholder: 'enter text...',
        value: description,
        change: (text) => enter({ description: text }),
        longest: 150,
        lines: 2,
      })}
      ${tick({
        id: 'chkAnnounceOnTenantServicePage',
        label: 'Announce on Tenant Services Page',
        isTicked: isAnnounced,
        change: (isTicked) => enter({ isAnnounced: isTicked }),
      })}`,
      content,
    );
  }

  function make() {
    const { site, gallery } = chosen();
    const { photo: address, description, isAnnounced } = typed.value;
    if (!site) return { text: STRINGS.SELECT_SITE, field: 'ddSelectSite' };
    if (!gallery) return { text: STRINGS.SELECT_PHOTO_GALLERY, field: 'ddSelectPhotoGallery' };
    if (!address) return { text: STRINGS.ADD_PHOTO, field: 'galleryPhotoBtn' };
    const parameters = {
      md: 'e',
      fsbmt: 'postToKmGallery' as const,
      dprtof: 'SC',
      dtitle: 'uploaded_from_mobile',
      dotyp: 'ST_DOCUMENT',
      doid: gallery.id,
      galleryName: gallery.name,
      spw_id: site.id,
      dfiletype: 'upload',
      announceKM: isAnnounced ? '1' : '',
      dfileupload: '',
      ...(description && { usrcmt: description }),
    };
    return { parameters, photo: address, displayName: description || gallery.name };
  }

  bindEvent(upload, 'click', () => post.send(make));
  const showSites = (now: readonly TenantSite[] = []) => {
    sites = now;
    draw();
  };
  await watch({ keys: [tenantSites.key], read: () => tenantSites.read() }, showSites, signal);
}

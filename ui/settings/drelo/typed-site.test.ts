import { expect, test } from 'vitest';
import { hasOwnPort, typedSite } from './typed-site.ts';

const site = 'https://canvas.school.edu';

test.each([
  `${site}/?login_success=1`,
  `${site}/courses/1?view=modules#week-3`,
  `${site}/login/saml?SAMLResponse=${'a'.repeat(3000)}`,
  'http://canvas.school.edu',
  'http://canvas.school.edu:80/',
  'HTTPS://Canvas.School.EDU:443/profile',
  'canvas.school.edu',
  'canvas.school.edu:443/courses',
  '//canvas.school.edu/',
  ` <${site}/>\n`,
  'canvas.school.edu.',
  `\ufeff${site}\u200b`,
])('%s is the address of the site', (typed) => {
  expect(typedSite(typed)).toBe(site);
});

test.each(['canvas.school.edu:8443', 'http://canvas.school.edu:8080/courses'])(
  '%s is not taken for the site at the usual port',
  (typed) => {
    expect([typedSite(typed), hasOwnPort(typed)]).toEqual([undefined, true]);
  },
);

test.each([
  '',
  'my university',
  'canvas',
  'localhost:3000',
  'ftp://canvas.school.edu',
  '192.168.0.1',
  'http://[::1]/',
  'printer.local',
  'garam@school.edu',
  'https://canvas.school.edu@evil.example',
])('%s names no site', (typed) => {
  expect(typedSite(typed)).toBeUndefined();
});

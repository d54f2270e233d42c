#pragma once

#include "converter/core/importjob.h"

namespace converter {

/// Adds what is flagged to the card update file of every site, in the job's `TxtFilePath`, and then clears
/// the flags of what is still as it was written. With a site: builds its file anew from all cards and
/// accounts, and clears nothing; so it does first for each site that is marked for that. After a failure or a
/// cancel a line is at worst sent twice. A site that can have no file, as one of an unknown type, makes the
/// result a failure but holds no other site up. Deletions are kept until it can have them too. Where an
/// account lacks its Sys Acct #, the marked sites get what is flagged, and stay marked.
ImportResult CreateCardUpdate(const ImportJob &job, const QString &SiteID, Progress &progress);

}  // namespace converter

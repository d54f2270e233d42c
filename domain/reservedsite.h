#pragma once

/// The site that fuel bought elsewhere is booked to. It has no controller: it is never polled and gets no
/// cards.
inline constexpr char ReservedSite[] = "999";
